// The record from which a player develops a RAW movie.
#include "camera/model_table.h"
#include "property/looksets.h"
#include "tests/support/host_photo.h"
#include "tests/support/preset_writer.h"

using namespace zel;

using namespace zel::test;

namespace {

// Owns one record for the length of a scope or an expression. In `Record(movie)->gains[0]` the
// temporary lives until the whole expression ends, so the value is read before the release.
class Record {
 public:
  // With the maker note of a frame, or with none.
  explicit Record(ZelHandle movie, const Sensor* frame = nullptr) {
    // A note is built even without a frame, from a default sensor, but the call below is then told
    // of 0 blocks. The bytes are freed when the constructor returns, so they serve only for the
    // call itself.
    std::vector<uint8_t> note = WriteTiff({MakerNoteIfd(ShotOf(64, 48, frame ? *frame : Sensor()))}).bytes;
    const uint32_t type = 2, bytes = static_cast<uint32_t>(note.size());
    void* const block = note.data();
    // The result is kept instead of asserted, because some tests expect the creation to fail.
    error = ZelCreateRawMovieParam(movie, {}, frame ? 1 : 0, &type, &bytes, &block, &record_, &size);
  }
  // Checks both ways at once: a record that was created must be released without error, and where
  // creation left a null pointer the release must report an error. The size has to be the one that
  // creation returned.
  ~Record() { EXPECT_EQ(ZelReleaseRawMovieParam(record_, size) == kZelError_None, record_ != nullptr); }
  // Has no check for null, so it may be used only after a creation that succeeded.
  const ZelRawMovieParam* operator->() const { return static_cast<ZelRawMovieParam*>(record_); }

  ZelError error;
  uint32_t size = 0;

 private:
  void* record_ = nullptr;
};

struct RawMovies : Started {
  // A movie of evenly grey 12-bit frames. Each of the 64 * 48 = 3072 samples is 1000, well within
  // the maximum of 4095, so differences between records come from settings and maker notes and not
  // from the picture.
  static PhotoFile File(uint32_t modelID = Sensor::kModelID) {
    Or3Options options;
    options.shot = ShotOf(64, 48);
    options.shot.modelID = modelID;
    options.movie = true;
    options.depth = 12;
    options.mosaic.assign(64 * 48, 1000);
    return Or3Photo(options);
  }
};

}  // namespace

TEST_F(RawMovies, TheRecordHoldsTheTablesOfADevelop) {
  const HostPhoto movie(File(), "movie.mov");
  const Record record(movie);
  ASSERT_EQ(record.error, kZelError_None);
  EXPECT_EQ(record.size, 5280u);
  EXPECT_EQ(record->modelID, Sensor::kModelID);
  EXPECT_EQ(record->isoSpeed, 100u);
  // The largest value of 12 bits, 2^12 - 1, which follows from the depth set in File().
  EXPECT_EQ(record->levels[2], 4095u);
  ASSERT_EQ(record->firstToneBytes, 4 * 131072u);
  // Light from 0 to 1 is an index from 0 to 32767: 0.18 gives entry 5898. Entries are 16-bit
  // codes, and 65535 / 257 = 255 brings them to the scale of the expected value.
  for (const double light : {0.02, 0.18, 0.5})
    EXPECT_NEAR(record->firstTone[static_cast<int>(light * 32767)] / 257.0, 255 * CodeOfLight(light), 2) << light;
  for (size_t i = 0; i < 4; ++i) {
    ASSERT_EQ(record->colorLimitBytes[i], 4096u);
    ASSERT_EQ(record->cameraLimitBytes[i], 2048u);
    EXPECT_EQ(record->colorLimits[i][100], 1024u);
    EXPECT_EQ(record->cameraLimits[i][100], 1024);
  }
  ASSERT_EQ(record->saturationBytes, 65536u);
  EXPECT_EQ(record->saturation[32767], 128);
}

TEST_F(RawMovies, TheRecordFollowsEachFrameAndTheSettings) {
  const HostPhoto movie(File(), "movie.mov");
  ASSERT_EQ(Set(movie, kZelPropertyLuminanceNoiseReduction, 7.0), kZelError_None);
  ASSERT_EQ(Set(movie, kZelPropertyExposureCompensation, 0.5), kZelError_None);
  // Both are made before any frame is played, so that they can show later whether playing one has
  // changed what the movie itself develops.
  const HostPicture still = movie.Develop(), data = movie.Decode();
  // Counts the same decoded data anew each time, so a different result could come only from a
  // change in the state of the movie. The vector must have as many elements as the call is told,
  // 170.
  const auto histogram = [&] {
    std::vector<double> bins(170);
    EXPECT_EQ(ZelCalculateRawHistogram(movie, 0, data, 170, bins.data()), kZelError_None);
    return bins;
  };
  const std::vector<double> light = histogram();
  std::vector<int32_t> brightTones;
  // The frame with the raised black level comes first. Its values differ from those of the file,
  // and the default sensor after it shows that nothing of the first frame is left over.
  for (const Sensor& frame : {Sensor{.red = 1800, .blue = 2000, .black = 2048}, Sensor{}}) {
    const Record record(movie, &frame);
    ASSERT_EQ(record.error, kZelError_None);
    EXPECT_EQ(record->blackLevels[3], frame.black);
    EXPECT_NEAR(record->gains[0], frame.red, 2);
    EXPECT_NEAR(record->gains[3], frame.blue, 2);
    EXPECT_EQ(record->luminanceNoiseReduction, 7);
    EXPECT_EQ(record->exposure, 0.5);
    EXPECT_TRUE(movie.Develop().SameAs(still));  // of the selected frame, whatever was played
    EXPECT_EQ(histogram(), light);
    // A second movie that takes over the cache must still start from the black level of its own
    // file. The first round proves it, because there the last frame played had 2048.
    const HostPhoto other(File(), "movie.mov");
    ASSERT_EQ(ZelCopyCacheData(movie, other), kZelError_None);
    EXPECT_EQ(Record(other)->blackLevels[0], Sensor().black);
    EXPECT_EQ(Record(movie)->blackLevels[0], frame.black);  // without blocks the last frame counts
    brightTones.push_back(record->firstTone[20000]);
  }
  EXPECT_GT(brightTones[0], brightTones[1] + 500);  // a sensor with a higher black level is full earlier

  // The loop ended with a default frame, which could not be told from the file. One more frame
  // with another black level is played, so that the choice below has something to undo.
  const Sensor last{.black = 2048};
  ASSERT_EQ(Record(movie, &last).error, kZelError_None);
  const auto selection = Get<std::array<uint32_t, 256>>(movie, kZelPropertyMovieFrameSelection);
  ASSERT_EQ(Set(movie, kZelPropertyMovieFrameSelection, selection), kZelError_None);
  EXPECT_EQ(Record(movie)->blackLevels[0], Sensor().black);  // the frame that is chosen, be it the same

  ASSERT_EQ(Set(movie, kZelPropertyWhiteBalanceMode, 9u), kZelError_None);
  ASSERT_EQ(Set(movie, kZelPropertyColorTemperature, 3000.0), kZelError_None);
  // Light of 3000 K is rich in red, so its balance needs a much smaller gain for red than the file
  // has.
  EXPECT_LT(Record(movie)->gains[0], Sensor().red * 0.9);
}

TEST_F(RawMovies, TheRecordHoldsColourGridsWhereColoursChange) {
  const HostPhoto movie(File(), "movie.mov");
  EXPECT_FALSE(Record(movie)->adjustmentGrid);
  ASSERT_EQ(Set(movie, kZelPropertyColorAdjustRed, ZelHueAxisChange{10, 5, 0}), kZelError_None);
  // Developed before the record is made and compared after it, to show that building the grids
  // leaves the ordinary develop as it was.
  const HostPicture before = movie.Develop();
  ASSERT_EQ(before.error, kZelError_None);
  const Record record(movie);
  EXPECT_TRUE(record->adjustmentGrid);
  EXPECT_GT(record->adjustmentGridBytes, 10000u);
  EXPECT_TRUE(movie.Develop().SameAs(before));
}

TEST_F(RawMovies, TheRecordHoldsTheColoursOfAPresetFile) {
  const HostPhoto movie(File(), "movie.mov");
  // The outputs take the inputs 2, 1 and 0, so pure red must come out as pure blue. A grid with
  // the wrong order of axes or channels would fail the checks at the end.
  const std::vector<uint8_t> swapsRedAndBlue = WritePreset(".PF3", PresetWith({2, 1, 0}));
  movie.folder.Write("look.pf3", {swapsRedAndBlue.begin(), swapsRedAndBlue.end()});
  ASSERT_EQ(ZelSetLooksetFile(movie, movie.folder.wide("look.pf3").c_str()), kZelError_None);
  ASSERT_EQ(Set(movie, kZelPropertyLooksetID, kLooksetCustom), kZelError_None);
  const Record record(movie);
  constexpr size_t kPoints = 33;  // of three numbers each; red varies fastest
  // 33 * 33 * 33 points of three 16-bit numbers make 215622 bytes.
  ASSERT_EQ(record->presetGridBytes, 3 * kPoints * kPoints * kPoints * sizeof(uint16_t));
  // Point 32 of the first row, at offset 3 * 32 = 96, is full red without green or blue.
  const uint16_t* fullRed = static_cast<const uint16_t*>(record->presetGrid) + 3 * (kPoints - 1);
  EXPECT_LT(fullRed[0], 1000);
  EXPECT_GT(fullRed[2], 64500);
}

TEST_F(RawMovies, InHdrModeTheRecordHoldsTheCurvesOfHdr) {
  const HostPhoto movie(File(GetModelIdFromIndex(91)), "movie.mov");
  const Record ordinary(movie);
  ASSERT_EQ(Set(movie, kZelPropertyHDRMode, 1u), kZelError_None);
  const Record record(movie);
  ASSERT_EQ(record.error, kZelError_None);
  EXPECT_EQ(record->hdrMode, 1u);
  // The results of the first table are indexes into the second, so its size is asserted before
  // codeOf reads from it.
  ASSERT_GE(record->secondToneBytes, 4 * 65536u);
  constexpr int kGrey = 32767 * 18 / 100;  // 90 cd/m2, which is the middle of the PQ codes
  // Sends light through both tables in turn and scales the result so that 65535 becomes 0.75. A
  // code of 0.5 thus needs an entry of about 43690.
  const auto codeOf = [](const Record& from, int light) {
    return 0.75 * from->secondTone[from->firstTone[light]] / 65535;
  };
  EXPECT_NEAR(codeOf(record, kGrey), 0.5, 0.02);
  ASSERT_EQ(Set(movie, kZelPropertyExposureCompensation, 1.0), kZelError_None);
  // One stop more exposure doubles the light, so half the grey, 2949, must reach the code that
  // 5898 had before. The older record keeps the tables it was made with and can still be compared.
  EXPECT_NEAR(codeOf(Record(movie), kGrey / 2), codeOf(record, kGrey), 0.001);
}

TEST_F(RawMovies, EveryFrameCanBeChosen) {
  constexpr uint32_t kFrames = 4;
  Or3Options options;
  options.shot = ShotOf(64, 48);
  options.movie = true;
  options.frames = kFrames;
  options.depth = 12;
  PhotoFile file = Or3Photo(options);
  // Overwrites the samples of each frame with one value: 300, 800, 1300 and 1800.
  for (uint32_t frame = 0; frame < kFrames; ++frame) {  // each brighter than the one before
    const Place place = file.at("main " + std::to_string(frame));
    for (uint64_t i = 0; i < place.size; i += 2)
      StoreAs(&file.bytes[place.offset + i], static_cast<uint16_t>(300 + 500 * frame));
  }
  HostPhoto movie(file, "movie.mov");
  // Element 0 is the number of frames and element 3 the index of the chosen one. The rest is
  // written back as it was read.
  auto selection = Get<std::array<uint32_t, 256>>(movie, kZelPropertyMovieFrameSelection);
  ASSERT_EQ(selection[0], kFrames);
  // Above any 16-bit value, so the first frame passes if it is below 63536.
  int brighter = 65536;
  // From the brightest frame to the darkest, each at least 2000 darker. The loop leaves the movie
  // at frame 0 and its value in `brighter`, on which the checks below rely.
  for (const uint32_t frame : {3u, 2u, 1u, 0u}) {
    selection[3] = frame;
    ASSERT_EQ(Set(movie, kZelPropertyMovieFrameSelection, selection), kZelError_None);
    const HostPicture picture = movie.Develop();
    ASSERT_EQ(picture.error, kZelError_None);
    EXPECT_LT(picture.At(32, 24, 1), brighter - 2000) << frame;
    brighter = picture.At(32, 24, 1);
  }
  selection[3] = 3;  // in the settings of a request, for that alone
  ASSERT_EQ(ZelSetRecipe(nullptr, movie.info), kZelError_None);
  ASSERT_EQ(Set(movie.info, kZelPropertyMovieFrameSelection, selection), kZelError_None);
  // Frame 3 lies three steps above frame 0, each of more than 2000, hence 6000.
  EXPECT_GT(movie.Develop().At(32, 24, 1), brighter + 6000);
  ASSERT_EQ(ZelReplaceRecipe(nullptr, movie.info), kZelError_None);
  EXPECT_EQ(movie.Develop().At(32, 24, 1), brighter);

  // One past the last index, 3. The movie knows its number of frames and refuses it.
  selection[3] = kFrames;
  EXPECT_EQ(Set(movie, kZelPropertyMovieFrameSelection, selection), kZelError_NullPointer);
  Handle longer;  // settings of another movie
  ASSERT_EQ(ZelCreateRecipe(&longer), kZelError_None);
  // Settings on their own belong to no movie, so they accept the same index. Applying them to this
  // movie succeeds too, but it then develops and reports frame 0.
  ASSERT_EQ(Set(longer, kZelPropertyMovieFrameSelection, selection), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(longer, movie), kZelError_None);
  EXPECT_EQ(movie.Develop().At(32, 24, 1), brighter);
  EXPECT_EQ(Get(movie, kZelPropertyMovieFrameSelection, selection)[3], 0u);

  // Settings that earlier versions saved count no frames, and without those no host could choose one.
  ASSERT_EQ(Set(movie, kZelPropertyMovieFrameSelection, std::array<uint32_t, 256>{}), kZelError_None);
  // A selection of zeros is saved, yet after reopening the count must be 4 again, so it has to
  // come from the movie and not from the saved settings.
  ASSERT_EQ(ZelCommitRecipe(movie), kZelError_None);
  movie.Reopen();
  EXPECT_EQ(Get(movie, kZelPropertyMovieFrameSelection, selection)[0], kFrames);
}

TEST_F(RawMovies, OtherFilesAndMissingBlocksGetNone) {
  // The destructor of Record also checks here that no record was made. The photo is a temporary
  // too and stays open until the expression ends.
  EXPECT_EQ(Record(HostPhoto(JpegPhoto(), "photo.jpg")).error, kZelError_NotSupported);
  // One block is announced with a type and a length of 100, but its pointer is null.
  const uint32_t type = 2, bytes = 100;
  void *none = nullptr, *record = nullptr;
  uint32_t size = 0;
  EXPECT_EQ(ZelCreateRawMovieParam(HostPhoto(File(), "movie.mov"), {}, 1, &type, &bytes, &none, &record, &size),
            kZelError_NullPointer);
}
