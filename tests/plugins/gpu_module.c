/* Gives each pixel the colour of its cell of the filter, and exchanges red and blue so that its work can be told. */
#include "plugin_api/gpu_module.h"

#include "test_module.h"

/* Kept by ZelCGSetImageHandler, which therefore has to be called before ZelCGProcessImage. */
static ZelCGGetData getData;
static ZelCGGetDetailInformation getDetail;
static ZelCGCreateImage createImage;
static ZelCGGetTables getTables;

uint32_t ZelCGInitialize(void) { return Note("initialize"), 0; }
void ZelCGTerminate(void) { Note("terminate"); }

uint32_t ZelCGSetImageHandler(ZelCGGetData data, ZelCGGetState getState, ZelCGGetDetailInformation detail,
                              ZelCGGetListItem getItem, ZelCGCreateImage create, ZelCGGetTables tables) {
  /* Does not fit the 10 x 8 image, so the record shows which valid area the host makes of it. */
  const tagZelRect outside = {10, -3, 0, 99};
  ZelHandle image = NULL, item = NULL;
  ZelImageDetail made = {0};
  ZelCGTables none;
  uint32_t word = 0;
  getData = data, getDetail = detail, createImage = create, getTables = tables;
  create((tagZelSize){10, 8}, &outside, kZelColorModel_RGB, kZelPixelOrder_Planar, 16, 1, &image);
  /* Has to be a statement of its own: C does not fix the order in which the arguments of the Note
     below are evaluated. */
  detail(image, &made);
  Note("callbacks %u %u %u %u, valid %d %d %u %u", data(NULL, kZelPropertyHostValue1, 0, sizeof word, &word),
       getState(NULL, kZelPropertyUseGPU, &word), getItem(NULL, 0, &item), tables(image, &none), made.validX,
       made.validY, made.validWidth, made.validHeight);
  ZelRelease(image);
  return Wished("refuse the callbacks") ? 1 : 0;
}

uint32_t ZelCGIsSupportedGPU(uint32_t* answer) { return *answer = 1, 0; }
uint32_t ZelCGCanUseGPUAcceleration(uint32_t* answer) { return *answer = 1, Wished("fail") ? 1 : 0; }
uint32_t ZelCGSuspendGPUAcceleration(void) { return 101; }
uint32_t ZelCGResumeGPUAcceleration(void) { return 102; }

typedef struct Source {
  ZelImageDetail image;
  void* planes[3];
  int32_t black[4], gains[4];
} Source;

static Source SourceOf(ZelHandle run, ZelHandle image) {
  Source source = {0};
  getDetail(image, &source.image);
  /* The channels are numbered in sequence from red. For a mosaic only the first plane is read
     later. */
  for (uint32_t c = 0; c < 3; ++c) ZelGetImageBufferPointer(image, kZelChannel_Red + c, &source.planes[c]);
  getData(run, kZelPropertyRawBlackLevels, 0, sizeof source.black, source.black);
  getData(run, kZelPropertyRunWhiteBalanceGains, 0, sizeof source.gains, source.gains);
  return source;
}

static uint16_t ColourAt(const Source* from, uint32_t channel, uint32_t x, uint32_t y) {
  /* Places within a cell of 2 x 2: red at the right and green at the left of the upper row, blue
     at the left of the lower one. The second green is not used. For pixel (5, 3) red comes from
     column 5 of row 2. */
  static const uint32_t kCell[3] = {0, 1, 3}, kColumn[3] = {1, 0, 0}, kRow[3] = {0, 0, 1};
  if (from->image.channels != 1) return RowOf(from->planes[channel], &from->image, y)[x];
  const uint16_t* row = RowOf(from->planes[0], &from->image, (y & ~1u) + kRow[channel]);
  const int16_t sample = (int16_t)row[(x & ~1u) + kColumn[channel]];
  /* A gain of 1024 is 1: sample 1100 with black 100 and gain 2048 gives 2000. Samples below black
     become 0. */
  const int32_t light = (sample - from->black[kCell[channel]]) * from->gains[kCell[channel]] / 1024;
  return (uint16_t)(light < 0 ? 0 : light);
}

uint32_t ZelCGProcessImage(ZelHandle run, ZelHandle source, const tagZelRect* rect, tagZelSize size,
                           ZelHandle* output) {
  /* Source pixels for each pixel of the output, taken from the widths and used in both directions:
     320 to 160 gives 2. */
  const uint32_t step = (uint32_t)rect->width / size.width;
  ZelCGTables tables;
  ZelImageDetail image;
  if (getTables(run, &tables) != 0) return 1;
  Note("process %dx%d to %ux%u", rect->width, rect->height, size.width, size.height);
  /* Reports success without touching `output`. */
  if (Wished("answer nothing")) return 0;
  if (Wished("make it smaller")) --size.height;
  createImage(size, rect, Wished("make it grey") ? kZelColorModel_Mono : kZelColorModel_RGB, kZelPixelOrder_Interleaved,
              Wished("make 8 bits") ? 8 : 16, 0, output);
  getDetail(*output, &image);
  /* An image made grey or with 8 bits stays unfilled, as the loop below writes three samples of 16
     bits for each pixel and would run past its rows. */
  if (image.channels != 3 || image.bitsPerSample != 16) return 0;
  const Source from = SourceOf(run, source);
  void* pixels = NULL;
  ZelGetImageBufferPointer(*output, kZelChannel_Red, &pixels);
  /* 2 - c exchanges red and blue: the first sample of a pixel gets the blue of the source. */
  for (uint32_t y = 0; y < size.height; ++y)
    for (uint32_t x = 0; x < size.width; ++x)
      for (uint32_t c = 0; c < 3; ++c) RowOf(pixels, &image, y)[3 * x + c] = ColourAt(&from, 2 - c, x * step, y * step);
  return Wished("fail") ? 44 : Wished("fail with 5") ? 5 : 0;
}
