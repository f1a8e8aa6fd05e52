// JPEG files of every kind for tests of the decoder, written by the common library.
#pragma once

#include <cstdint>
#include <cstdio>  // jpeglib.h needs it
#include <cstdlib>
#include <vector>

#include <jpeglib.h>

namespace zel::test {

using Bytes = std::vector<uint8_t>;

// One keeps libjpeg's default of a single scan; each of the others attaches a script of scans.
enum class Scans {
  One,
  PerComponent,   // sequential
  Progressive,    // the usual script
  ProgressiveDc,  // one DC scan for each component, in another order than the frame's, then refinement
};

// The factors h and v go to the first component, while the others stay at 1. PerComponent and
// ProgressiveDc name components 0 to 2, so they can't be combined with `grey`.
struct CompressOptions {
  int h = 1, v = 1;  // how many colour samples are saved across and down
  bool grey = false;
  int quality = 90;
  Scans scans = Scans::One;
  unsigned restartMcus = 0;
  bool optimised = false;  // Huffman tables
  bool rgb = false;        // stored without conversion
};

// `pixels` are B, G, R.
inline Bytes CompressJpeg(const Bytes& pixels, uint32_t width, uint32_t height, const CompressOptions& options = {}) {
  jpeg_compress_struct coder{};
  jpeg_error_mgr errors{};
  // The standard handler ends the process on a fatal error, so neither function here returns a
  // failure.
  coder.err = jpeg_std_error(&errors);
  jpeg_create_compress(&coder);
  unsigned char* out = nullptr;
  unsigned long size = 0;
  // Starting from null and 0, the library allocates the buffer itself and the caller has to free
  // it.
  jpeg_mem_dest(&coder, &out, &size);
  coder.image_width = width;
  coder.image_height = height;
  coder.input_components = 3;
  coder.in_color_space = JCS_EXT_BGR;
  jpeg_set_defaults(&coder);
  if (options.grey) jpeg_set_colorspace(&coder, JCS_GRAYSCALE);
  if (options.rgb) jpeg_set_colorspace(&coder, JCS_RGB);
  jpeg_set_quality(&coder, options.quality, TRUE);
  // Must follow the colour space calls, as those reset the sampling factors.
  coder.comp_info[0].h_samp_factor = options.grey ? 1 : options.h;
  coder.comp_info[0].v_samp_factor = options.grey ? 1 : options.v;
  coder.restart_interval = options.restartMcus;
  coder.optimize_coding = options.optimised;
  // The fields are the number of components, their indices, first and last coefficient, and the
  // high and low bit positions of successive approximation. The tables are static because the
  // coder keeps a pointer to them.
  static const jpeg_scan_info kPerComponent[] = {
      {1, {0, 0, 0, 0}, 0, 63, 0, 0}, {1, {1, 0, 0, 0}, 0, 63, 0, 0}, {1, {2, 0, 0, 0}, 0, 63, 0, 0}};
  // Each coefficient has to get down to bit 0. Those of component 0 from 1 to 63 start at bit 2 in
  // two scans, 1 to 5 and 6 to 63, then are refined to bit 1 and to bit 0.
  static const jpeg_scan_info kProgressiveDc[] = {
      {1, {2, 0, 0, 0}, 0, 0, 0, 1},  {1, {0, 0, 0, 0}, 0, 0, 0, 1},  {1, {1, 0, 0, 0}, 0, 0, 0, 1},
      {1, {0, 0, 0, 0}, 1, 5, 0, 2},  {1, {2, 0, 0, 0}, 1, 63, 0, 1}, {1, {1, 0, 0, 0}, 1, 63, 0, 1},
      {1, {0, 0, 0, 0}, 6, 63, 0, 2}, {1, {0, 0, 0, 0}, 1, 63, 2, 1}, {2, {0, 2, 0, 0}, 0, 0, 1, 0},
      {1, {1, 0, 0, 0}, 0, 0, 1, 0},  {1, {2, 0, 0, 0}, 1, 63, 1, 0}, {1, {1, 0, 0, 0}, 1, 63, 1, 0},
      {1, {0, 0, 0, 0}, 1, 63, 1, 0}};
  // The library builds this script from the components and colour space, so those must be settled
  // first.
  if (options.scans == Scans::Progressive) jpeg_simple_progression(&coder);
  if (options.scans == Scans::PerComponent) coder.scan_info = kPerComponent, coder.num_scans = 3;
  if (options.scans == Scans::ProgressiveDc) coder.scan_info = kProgressiveDc, coder.num_scans = 13;
  jpeg_start_compress(&coder, TRUE);
  for (uint32_t y = 0; y < height; ++y) {
    auto* row = const_cast<unsigned char*>(pixels.data()) + size_t{y} * width * 3;
    jpeg_write_scanlines(&coder, &row, 1);
  }
  jpeg_finish_compress(&coder);
  jpeg_destroy_compress(&coder);
  // Size and address are final once compression has finished, since the buffer may have moved
  // while growing. Destroying the coder leaves it alone, hence the free below.
  Bytes file(out, out + size);
  std::free(out);
  return file;
}

// The pixels as the common library decodes them, colour samples repeated.
inline Bytes DecodeWithLibrary(const Bytes& file, uint32_t* width, uint32_t* height, J_COLOR_SPACE colours = JCS_RGB) {
  jpeg_decompress_struct decoder{};
  jpeg_error_mgr errors{};
  decoder.err = jpeg_std_error(&errors);
  jpeg_create_decompress(&decoder);
  jpeg_mem_src(&decoder, file.data(), file.size());
  jpeg_read_header(&decoder, TRUE);
  // Reading the header sets the defaults, so changes to them belong between it and the start.
  decoder.do_fancy_upsampling = FALSE;
  decoder.out_color_space = colours;
  jpeg_start_decompress(&decoder);
  *width = decoder.output_width;
  *height = decoder.output_height;
  Bytes pixels(size_t{*width} * *height * 3);
  while (decoder.output_scanline < *height) {
    auto* row = pixels.data() + size_t{decoder.output_scanline} * *width * 3;
    jpeg_read_scanlines(&decoder, &row, 1);
  }
  jpeg_destroy_decompress(&decoder);
  return pixels;
}

}  // namespace zel::test
