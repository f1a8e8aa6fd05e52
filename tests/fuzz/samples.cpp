// Writes a small photo file of each kind into a folder: what the fuzz programs start from.
#include <cstdio>
#include <fstream>
#include <string>

#include "core/memory_stream.h"
#include "image/image.h"
#include "property/recipe.h"
#include "tests/support/photo_files.h"
#include "tests/support/preset_archives.h"

#include "tests/support/lens_shots.h"

// The folder must exist already, since std::ofstream creates files but no folders. Files of the
// same name are replaced, so a second run into one folder renews what is there.
int main(int count, char** arguments) {
  using namespace zel::test;
  if (count != 2) {
    std::printf("usage: %s FOLDER\n", arguments[0]);
    return 1;
  }
  const std::string folder = arguments[1];
  // Only `bytes` reaches the file; the places that a PhotoFile also carries are left out. Binary
  // mode keeps a byte that looks like a line end from being changed on some platforms.
  const auto write = [&](const char* name, const PhotoFile& photo) {
    std::ofstream(folder + "/" + name, std::ios::binary)
        .write(reinterpret_cast<const char*>(photo.bytes.data()), std::ssize(photo.bytes));
  };
  ShotOptions shot;
  shot.software = "Software";
  shot.thumbnailArea = {0, 159, 7, 112};
  JpegOptions jpeg;
  jpeg.shot = shot;
  jpeg.profileChunks = ProfileChunks(std::vector<uint8_t>(50, 7), 2);
  write("jpeg", JpegPhoto(jpeg));
  // `jpeg` is changed and not made anew, so the grey file keeps the thumbnail and the profile
  // chunks of the first one.
  jpeg.components = 1;
  jpeg.frameSegmentFirst = true;
  write("jpeg_grey", JpegPhoto(jpeg));
  // What fuzz_lens reads.
  write("lens_block", {.bytes = LensDataBlock({LensDataRecord::Of({0.5, -0.06, 0.1, -0.1})}), .places = {}});
  for (const auto& [name, text] : {
           std::pair{"lens_parameters", R"({"version":1,"params":[{"Key_LensId":137,"Vignetting_Gain":80},{"a":2}]})"},
           {"lens_list", "L1:LensID_174:FileID_77:Ext_0\nL2:LensID_61182:FileID_78:Ext_0:LensIDEx_5\n"},
           {"lens_config", "[Common]\nModelID_Replace=[0x80000355=>0x412]\nReplaceLensId=1\n[CVX]\nGwmax=\"2.5\"\n"},
           {"lens_blur", "ZELBLUR 1\n50 5.6 5 5 6 6 7 7 8 8 9 9\n"},
       })
    std::ofstream(folder + "/" + name, std::ios::binary) << text;
  write("tiff", TiffPicture({32, 24, 16, zel::ByteOrder::Big, 3, {1, 2, 3, 4, 5}}));
  write("tiff_raw", TiffRawPhoto(shot));
  write("or2", Or2Photo(shot));
  // Lens records of every family, with the cameras that write them.
  for (const auto& [version, model] :
       {std::pair{0x2130u, 0x80000254u}, {0x3060u, 0x80000421u}, {0x8002u, 0x3640000u}, {0x8004u, 0x3970000u}}) {
    // The 690 values are written below as shorts of two bytes, 690 * 2 = 1380 bytes in all, and
    // 1380 is what the 0x3060 record holds in its second value. The other versions hold 0 there.
    std::vector<uint32_t> lens(690, 1);
    lens[0] = version;
    lens[1] = version == 0x3060 ? 1380 : 0;
    // A copy for each camera, because moreMakerNote is added to: changed in place, `shot` would
    // carry the lens record of one camera into the files of the next.
    ShotOptions other = shot;
    other.modelID = model;
    other.moreMakerNote.Short(0x4015, lens).Short(0x0001, std::vector<uint32_t>(53, 1));
    // The version is spelled in decimal, so 0x2130 gives lens_8496.
    write(("lens_" + std::to_string(version)).c_str(), Or2Photo(other));
  }
  Or3Options or3;
  or3.shot = shot;
  write("or3", Or3Photo(or3));
  or3.shot.modelID = 0x80000421;
  or3.frames = 3;
  write("or3_frames", Or3Photo(or3));
  // The options add up: the movie keeps the three frames and the model set above.
  or3.movie = true;
  write("raw_movie", Or3Photo(or3));
  OrwOptions orw;
  orw.nested = true;
  write("orw", OrwPhoto(orw));
  HeifOptions heif;
  heif.withThumbnail = true;
  heif.exif = heif.cameraExif =
      WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  write("heif", HeifBoxes(heif));

  // What hosts keep in streams.
  const auto store = [&](const std::string& name, CZelObject& object) {
    const auto stream = zel::MakeZel<CZelMemoryStream>();
    zel::Check(object.Write(*stream));
    // The bytes are copied out of the stream, which ends with this call; a stored object has no
    // places to tell.
    write(name.c_str(), {{stream->view().span().begin(), stream->view().span().end()}, {}});
  };
  for (const uint32_t model : {kZelColorModel_RGB, kZelColorModel_Mosaic, kZelColorModel_RGBPlus}) {
    const auto image = CZelImage::Create({8, 6}, model, kZelPixelOrder_Planar, false, 16);
    image->automaticEncoding = 1;
    store("stored_picture_" + std::to_string(model), *image);
  }
  const auto recipe = zel::MakeZel<CZelRecipe>();
  recipe->SetIfHeld(zel::prop::ExposureCompensation, 1);
  store("stored_recipe", *recipe);

  // For fuzz_looks: archives, a table block, and a block of the size of a camera's curves.
  const auto writeBytes = [&](const char* name, std::vector<uint8_t> bytes) {
    PhotoFile file;
    file.bytes = std::move(bytes);
    write(name, file);
  };
  writeBytes("archive_seed", WriteArchive({{"A", GreyingRecord("SEED")}}));
  writeBytes("archive_sdex", WriteArchive({{"A", GreyingRecord("SDEX")}}));
  writeBytes("archive_packed", WriteArchive({{"A", PackedProfileRecord(SamplePackableProfile(), kSampleGridAt, 3)}}));
  // The last number before the zeros, 8748, is also how many zeros follow; if one is changed, the
  // other must be too.
  writeBytes("preset_table", zel::ByteWriter().Put(1).Put(1).Put(3).Put(9).Put(8748).PutZeros(8748).Take());
  writeBytes("preset_curves", zel::ByteWriter().Put(6).PutZeros(1876).Take());
  return 0;
}
