/*
 * Takes every file for one of 320 x 240 samples, 304 x 224 of them valid, and answers no property. In what it develops
 * red tells the column and green the row of the valid area, 200 for a pixel.
 */
#include "plugin_api/legacy_engine.h"

#include "test_module.h"

/* Set by Z3ESetImageHandler, which has to come before any parsing or processing. */
static Z3EGetDetailInformation getDetail;
static Z3EGetBufferPointer getPointer;
static Z3ESetData setData;

uint32_t Z3EInitialize(void) { return Note("initialize"), 0; }
uint32_t Z3ETerminate(void) { return Note("terminate"), 0; }

uint32_t Z3ESetImageHandler(Z3EGetData getData, Z3EGetSize getSize, Z3EGetState getState,
                            Z3EGetDetailInformation detail, Z3EGetBufferPointer pointer, Z3ESetData set) {
  uint32_t word = 0;
  getDetail = detail, getPointer = pointer, setData = set;
  Note("callbacks %u %u %u", getData(NULL, kZelPropertyHostValue1, 0, sizeof word, &word),
       getSize(NULL, kZelPropertyUseGPU, 0, &word, &word), getState(NULL, kZelPropertyUseGPU, &word));
  return 0;
}

uint32_t Z3EIsSupportModel(uint32_t modelIndex, uint32_t* supported) {
  *supported =
      modelIndex == 3 || modelIndex == 4 || modelIndex == 5 || modelIndex == 10 || Wished("claim every camera");
  return 0;
}

/* The single byte is only there to give each file a handle of its own. It is handed out even when
   the file is refused, and Z3EReleaseZel3ImageServer frees it. */
static uint32_t Open(const char* how, void** file) {
  Note("create %s", how);
  *file = malloc(1);
  return Wished("refuse the file") ? 1 : 0;
}

/* Model index 0 is refused without a record. The path needs a slash, since the name recorded is
   what follows the last one. */
uint32_t Z3ECreateZel3ImageServer(uint32_t modelIndex, const ZelWChar* path, void** file) {
  char name[512];
  Narrow(path, name);
  return modelIndex ? Open(strrchr(name, '/') + 1, file) : 1;
}

uint32_t Z3ECreateZel3ImageServerWithMemory(uint32_t modelIndex, const void* bytes, uint32_t size, void** file) {
  /* The size is checked first, so that a short block is not read beyond its end. */
  return modelIndex && size > 14 && memcmp((const char*)bytes + 6, "HEAP", 4) == 0 ? Open("memory", file) : 1;
}

uint32_t Z3EReleaseZel3ImageServer(void* file) { return Note("release"), free(file), 0; }

uint32_t Z3EGetPropertyData(void* file, uint32_t id, uint32_t modelIndex, uint32_t size, void* data) {
  return Note("global %p %x %u %u %d", file, id, modelIndex, size, data != NULL), 7;
}

uint32_t Z3EGetDevelopPropertyData(void* file, ZelHandle settings, uint32_t id, uint32_t index, uint32_t size,
                                   void* data) {
  const int32_t gains[4] = {2048, 2048, 2048, 2048};
  /* Answers only when everything fits: the first index, exactly 16 bytes and the wish. Otherwise
     it is 7, as for the global properties. */
  if (!file || !settings || id != kZelPropertyRunWhiteBalanceGains || index || size != sizeof gains ||
      !Wished("tell the gains"))
    return 7;
  memcpy(data, gains, size);
  return 0;
}

uint32_t Z3ESetupParseData(void* file, ZelHandle parseData) {
  /* The valid area leaves a margin of 8 on each side: 8 + 304 + 8 = 320 and 8 + 224 + 8 = 240. */
  const uint32_t area[12] = {1, 0, 0, 0, 0, 0, 320, 240, 8, 8, 304, 224}, bits = 12, black[4] = {0};
  if (!file) return 1;
  /* With | instead of || all four properties are set even if one fails, and any failure still
     makes the answer nonzero. */
  return setData(parseData, kZelPropertyImageArea, 0, sizeof area, area) |
         setData(parseData, kZelPropertyFullImageArea, 0, sizeof area, area) |
         setData(parseData, kZelPropertyRawBitsPerSample, 0, sizeof bits, &bits) |
         setData(parseData, kZelPropertyRawBlackLevels, 0, sizeof black, black);
}

/* The mosaic is even. A picture in colour that comes as input is taken over. */
static uint16_t SampleAt(ZelHandle input, uint32_t channel, double x, double y) {
  ZelImageDetail from = {0};
  void* plane = NULL;
  getDetail(input, &from);
  /* No input means that the file is being decoded: each sample of the mosaic is 1000. */
  if (!input) return 1000;
  /* Developing a mosaic ignores its samples and writes the position instead: column 10.5 gives red
     2100. The last column, 303.5, gives 60700, which still fits 16 bits. */
  if (from.channels == 1) return (uint16_t)(channel == 0 ? 200 * x : channel == 1 ? 200 * y : 30000);
  getPointer(input, kZelChannel_Red + channel, &plane);
  /* x and y count from the valid area, so its origin is added to reach the sample in the buffer. */
  return RowOf(plane, &from, (uint32_t)(from.validY + y))[(uint32_t)(from.validX + x)];
}

uint32_t Z3EProcessImage(void* file, ZelHandle run, kZelImageSrc source, uint32_t sequence, uint32_t level,
                         const tagZelRect* rect, tagZelSize size, ZelHandle input, ZelHandle output) {
  ZelImageDetail image;
  getDetail(output, &image);
  Note("process source %d type %u level %u: %u channels, ratio %u", source, sequence, level, image.channels,
       image.processRatio);
  /* This wish needs an input, so decoding still succeeds and only the development after it fails. */
  if (!file || !run || (input && Wished("fail to develop"))) return 1;
  if (Wished("fail to decode with 5")) return 5;
  for (uint32_t channel = 0; channel < image.channels && channel < 3; ++channel) {
    void* plane = NULL;
    getPointer(output, kZelChannel_Red + channel, &plane);
    /* Takes the middle of each output pixel. When 304 columns become 152, x = 10 lies at 10.5 *
       304 / 152 = 21, so its red is 4200. The output is written one sample per pixel, and thus has
       to arrive in planes. */
    for (uint32_t y = 0; y < size.height; ++y)
      for (uint32_t x = 0; x < size.width; ++x)
        RowOf(plane, &image, y)[x] = SampleAt(input, channel, rect->x + (x + 0.5) * rect->width / size.width,
                                              rect->y + (y + 0.5) * rect->height / size.height);
  }
  /* Converts only after the planes are filled, so the host gets back another layout than it handed
     in. */
  return input && Wished("change the layout") ? ZelConvertImagePixelOrder(output, kZelPixelOrder_Interleaved, 0) : 0;
}
