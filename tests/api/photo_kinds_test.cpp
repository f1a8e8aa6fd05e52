// Photos of every kind: all their properties can be asked for and written back, and their settings stored.
#include <functional>

#include "core/memory_stream.h"
#include "core/property_types.h"
#include "tests/api/opened_photo.h"
#include "tests/support/photo_files.h"

using namespace zel;
using namespace zel::test;

namespace {

std::string Text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

struct PhotoKinds : Started {
  struct Kind {
    const char* name;
    std::vector<uint8_t> bytes;
    uint32_t kind;
  };
  static std::vector<Kind> All() {
    JpegOptions jpeg;
    jpeg.shot.orientation = 6;
    ShotOptions shot;
    shot.modelID = 0x80000424;
    return {
        {"photo.jpg", JpegPhoto(jpeg).bytes, kZelFileKind_JPEG}, {"photo.tif", TiffPicture().bytes, kZelFileKind_TIFF},
        {"raw.tif", TiffRawPhoto().bytes, kZelFileKind_TIFFRAW}, {"photo.or2", Or2Photo(shot).bytes, kZelFileKind_OR2},
        {"photo.or3", Or3Photo().bytes, kZelFileKind_OR3},       {"photo.orw", OrwPhoto().bytes, kZelFileKind_ORW},
        {"photo.hif", HeifBoxes().bytes, kZelFileKind_HEIF}};
  }
};

}  // namespace

TEST_F(PhotoKinds, AnswerForEveryProperty) {
  for (const Kind& kind : All()) {
    SCOPED_TRACE(kind.name);
    OpenedPhoto photo(Text(kind.bytes), kind.name);
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyFileKind), kind.kind);
    if (kind.kind == kZelFileKind_HEIF) {
      EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHDRMode), 1u);
    }
    std::vector<uint8_t> value(300000);
    uint32_t answered = 0;
    for (const PropertyType& type : kPropertyTypes) {
      if (type.valueType == 254) continue;  // objects
      for (const uint32_t index : {0u, 241u, 242u, 243u, 244u}) {
        uint32_t valueType = 0, size = 0;
        if (ZelGetPropertySize(photo.server, type.id, index, &valueType, &size) != kZelError_None) size = type.bytes;
        if (size > value.size()) continue;
        (void)ZelGetPropertyData(photo.server, type.id, index, 1, value.data());
        const ZelError error = ZelGetPropertyData(photo.server, type.id, index, size, value.data());
        if (error != kZelError_None || index != 0) continue;
        ++answered;
        uint32_t state = 0;
        (void)ZelGetPropertyState(photo.server, type.id, &state);
        (void)ZelIsPropertyDefaultValue(photo.server, type.id, &state);
        if (type.id == kZelPropertyDevelopSupported || (type.id & 0xFF0000) == 0x2E0000) continue;
        (void)ZelSetPropertyData(photo.server, type.id, 0, 1, value.data());
        (void)ZelSetPropertyData(photo.server, type.id, 0, size, value.data());
      }
    }
    EXPECT_GT(answered, 20u);

    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    EXPECT_EQ(ZelGetFullRecipe(photo.server, recipe), kZelError_None);
    (void)ZelPasteRecipe(recipe, photo.server);
    EXPECT_EQ(ZelRevertRecipeToCaptured(photo.server), kZelError_None);
    EXPECT_EQ(ZelGetPropertyData(photo.server, kZelPropertyFileKind, 0, 4, value.data()), kZelError_None);
    EXPECT_EQ(ZelRevertRecipeToLastSaved(photo.server), kZelError_None);
    EXPECT_EQ(ZelGetPropertyData(photo.server, kZelPropertyFileKind, 0, 4, value.data()), kZelError_None);
  }
}

// As a host opens them that saves settings later on.
TEST_F(PhotoKinds, AreTheSameThroughAStreamThatMayWrite) {
  for (const Kind& kind : All()) {
    SCOPED_TRACE(kind.name);
    const OpenedPhoto photo(Text(kind.bytes), kind.name);
    Handle stream, server;
    ASSERT_EQ(ZelCreateFileStreamA((photo.folder.path() / kind.name).c_str(), kZelFileCreation_OpenExisting,
                                   kZelFileAccess_ReadWrite, &stream),
              kZelError_None);
    ASSERT_EQ(ZelCreateImageServer(stream, &server), kZelError_None);
    EXPECT_EQ(Get<uint32_t>(server, kZelPropertyFileKind), kind.kind);
    tagZelSize size{}, other{};
    EXPECT_EQ(ZelGetPropertyData(server, kZelPropertyTrimmedSize, 0, sizeof other, &other),
              ZelGetPropertyData(photo.server, kZelPropertyTrimmedSize, 0, sizeof size, &size));
    EXPECT_EQ(other.width, size.width);
    EXPECT_EQ(other.height, size.height);
  }
}

TEST_F(PhotoKinds, SettingsOfRawFilesAreSavedWithThem) {
  for (const Kind& kind : All()) {
    if (kind.kind != kZelFileKind_OR2 && kind.kind != kZelFileKind_OR3) continue;
    SCOPED_TRACE(kind.name);
    OpenedPhoto photo(Text(kind.bytes), kind.name);
    ASSERT_EQ(Get<uint32_t>(photo.server, kZelPropertyDevelopSupported), 1u);
    EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 1.5), kZelError_None);
    EXPECT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, 9u), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open(kind.name);
    EXPECT_EQ(Get<double>(photo.server, kZelPropertyExposureCompensation), 1.5);
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyWhiteBalanceMode), 9u);
  }
}

// The file decides how it is saved: a host that is wrong about it gets a code, or saves as ever.
TEST_F(PhotoKinds, NoWrongWordOfAHostCostsASavedSetting) {
  struct Word {
    std::string what;
    std::function<void(OpenedPhoto&, const char* name)> say;
  };
  std::vector<Kind> kinds = All();
  Or3Options movie;
  movie.movie = true;
  kinds.push_back({"movie.mov", Or3Photo(movie).bytes, kZelFileKind_RAWMovie});
  std::vector<Word> words;
  for (const uint32_t kind : {0u, 1u, 2u, 4u, 6u, 7u, 8u, 16u, 17u, 18u, 80u, 99u})
    for (const bool takenBack : {false, true})
      words.push_back({"kind " + std::to_string(kind) + (takenBack ? " and back" : ""),
                       [kind, takenBack](OpenedPhoto& photo, const char*) {
                         const auto right = Get<uint32_t>(photo.server, kZelPropertyFileKind);
                         EXPECT_EQ(ZelSetImageType(photo.server, kind), kZelError_None);
                         if (takenBack) {
                           EXPECT_EQ(ZelSetImageType(photo.server, right), kZelError_None);
                         }
                       }});
  for (const Kind& other : kinds)
    words.push_back({std::string("caches of ") + other.name, [&other](OpenedPhoto& photo, const char* name) {
                       const OpenedPhoto source(Text(other.bytes), other.name);
                       Get<uint32_t>(source.server, kZelPropertyFileKind);
                       photo.Open(name);
                       EXPECT_EQ(ZelCopyCacheData(source.server, photo.server), kZelError_None);
                     }});
  words.push_back(
      {"a package", [](OpenedPhoto& photo, const char* name) {
         const std::string before = photo.folder.Read(name);
         const std::u16string path = photo.folder.wide(name);
         const bool canBe = Get<uint32_t>(photo.server, kZelPropertyFileKind) == kZelFileKind_OR3;
         const ZelError expected = canBe ? kZelError_None : kZelError_NoPackageServer;
         EXPECT_EQ(ZelSetupQIPFile(path.c_str()), expected);
         char data[] = "restoration";
         Handle restoration, package;
         ASSERT_EQ(ZelCreateMemoryStreamFromPointer(data, sizeof data, &restoration), kZelError_None);
         ASSERT_EQ(ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &package),
                   kZelError_None);
         EXPECT_EQ(ZelOutputQIPFromCVXData(0, restoration, package), expected);
         EXPECT_EQ(photo.folder.Read(name) == before, !canBe);
         photo.Open(name);
       }});

  for (const Kind& kind : kinds) {
    if (kind.kind == kZelFileKind_ORW) continue;  // needs the legacy engine
    for (const char* name : {kind.name, "wrong.qip", "wrong.or3", "wrong.jpg", "wrong.hif", "wrong"}) {
      for (const Word& word : words) {
        if (name != kind.name && word.what != "kind 0 and back") continue;
        SCOPED_TRACE(testing::Message() << kind.name << " named " << name << ", " << word.what);
        OpenedPhoto photo(Text(kind.bytes), name);
        const bool raw = Get<uint32_t>(photo.server, kZelPropertyIsRaw) != 0;
        const auto save = [&](double saturation) {
          EXPECT_EQ(Set(photo.server, kZelPropertySaturation, saturation), kZelError_None);
          const ZelError error = ZelCommitRecipe(photo.server);
          photo.Open(name);
          EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), error == kZelError_None ? saturation : 66);
          if (raw) {
            EXPECT_EQ(Get<double>(photo.server, kZelPropertyExposureCompensation), 1.5);
          }
          return error;
        };
        if (raw) {
          ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 1.5), kZelError_None);
        }
        ASSERT_EQ(save(66), kZelError_None);
        word.say(photo, name);
        const ZelError error = save(77);
        EXPECT_TRUE(error == kZelError_None || error == kZelError_ImageFileNotOpened) << error;
        EXPECT_EQ(save(88), kZelError_None);
      }
    }
  }
}

TEST_F(PhotoKinds, APhotoInThePlaceOfAnotherKeepsItsSettings) {
  for (const Kind& kind : All())
    for (const Kind& other : All()) {
      if (kind.kind == kZelFileKind_ORW || other.kind == kZelFileKind_ORW || kind.kind == other.kind) continue;
      SCOPED_TRACE(std::string(other.name) + " in the place of " + kind.name);
      OpenedPhoto saved(Text(other.bytes), other.name);
      ASSERT_EQ(Set(saved.server, kZelPropertySaturation, 66.0), kZelError_None);
      ASSERT_EQ(ZelCommitRecipe(saved.server), kZelError_None);
      OpenedPhoto photo(Text(kind.bytes), kind.name);
      ASSERT_EQ(Get<double>(photo.server, kZelPropertySaturation), 100);
      const std::string file = saved.folder.Read(other.name);
      photo.folder.Write(kind.name, file);
      ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 77.0), kZelError_None);
      EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_ImageFileNotOpened);
      EXPECT_EQ(photo.folder.Read(kind.name), file);
    }
}

TEST_F(PhotoKinds, WhatIsNoPhotoIsNotSaved) {
  const std::string bytes(5000, 'x');
  const OpenedPhoto photo(bytes);
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 77.0), kZelError_NotSupported);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);  // there is nothing to save
  EXPECT_EQ(photo.folder.Read("photo.jpg"), bytes);
}

// Behind what is left of a picture can stand settings from before it was cut: they are no pixels. It gets no new ones,
// as it may be one that is still being written.
TEST_F(PhotoKinds, APictureThatWasCutShortShowsNoSettingsAsPixelsAndGetsNone) {
  const Bytes jpeg = CompressJpeg(PhotoPixels(640, 480), 640, 480, {.quality = 90});
  TiffPictureOptions picture;
  picture.width = 320, picture.height = 240;
  ShotOptions shot;
  shot.width = 320, shot.height = 240;
  std::ranges::fill(shot.border, 0);
  for (const auto& [name, file] :
       {std::pair{"photo.jpg", jpeg}, {"photo.tif", TiffPicture(picture).bytes}, {"photo.or2", Or2Photo(shot).bytes}}) {
    const std::string bytes = Text(file);
    const OpenedPhoto whole(bytes, name);
    ASSERT_EQ(Set(whole.server, kZelPropertySaturation, 90.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(whole.server), kZelError_None);
    const std::string settings = whole.folder.Read(name).substr(bytes.size());
    for (const size_t missing : {60, 900, 5000}) {
      SCOPED_TRACE(testing::Message() << name << " without " << missing);
      const std::string cut = bytes.substr(0, bytes.size() - missing);
      for (const std::string& left : {cut, cut + settings}) {
        const OpenedPhoto photo(left, name);
        ZelError error = kZelError_None;
        EXPECT_FALSE(photo.Develop({}, nullptr, &error));
        EXPECT_NE(error, kZelError_None);
        ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 70.0), kZelError_None);
        EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_ImageFileNotOpened);
        EXPECT_EQ(photo.folder.Read(name), left);
      }
    }
  }
}

TEST_F(PhotoKinds, ARatingThatAnotherProgramGaveMeanwhileStays) {
  OpenedPhoto photo(Text(HeifBoxes().bytes), "photo.hif");
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 110.0), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Open("photo.hif");  // from now on the rating is known together with the saved settings
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyRating), 4);

  std::string bytes = photo.folder.Read("photo.hif");
  bytes[bytes.find("<xmp:Rating>4") + 12] = '5';
  photo.folder.Write("photo.hif", bytes);
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Open("photo.hif");
  EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyRating), 5);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120.0);
}

TEST_F(PhotoKinds, ARatingCostsNothingThatWasSavedSinceThePhotoWasRead) {
  OpenedPhoto photo(Text(HeifBoxes().bytes), "photo.hif");
  for (const double saturation : {110.0, 120.0}) {
    Handle stream, other;
    ASSERT_EQ(ZelCreateFileStreamA((photo.folder.path() / "photo.hif").c_str(), kZelFileCreation_OpenExisting,
                                   kZelFileAccess_Read, &stream),
              kZelError_None);
    ASSERT_EQ(ZelCreateImageServer(stream, &other), kZelError_None);
    Get<double>(other, kZelPropertySaturation);
    ASSERT_EQ(Set(photo.server, kZelPropertySaturation, saturation), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    ASSERT_EQ(Set(other, kZelPropertyRating, 2), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(other), kZelError_None);
    photo.Open("photo.hif");
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), saturation);
    EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyRating), 2);
  }
}

TEST_F(PhotoKinds, HaveTheirSettingsAgainWhenDevelopingIsSwitchedOn) {
  const Kind jpeg = All()[0];
  const OpenedPhoto photo(Text(jpeg.bytes), jpeg.name);
  const tagZelSize size = photo.Size();
  EXPECT_LT(size.width, size.height);  // stored lying, shot upright
  EXPECT_EQ(Set(photo.server, kZelPropertyDevelopSupported, 0u), kZelError_None);
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_NotSupported);
  EXPECT_EQ(Set(photo.server, kZelPropertyDevelopSupported, 1u), kZelError_None);
  EXPECT_EQ(photo.Size().width, size.width);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 100.0);
  EXPECT_TRUE(photo.Develop());
}

TEST_F(PhotoKinds, ShowTheirSmallPictures) {
  const struct {
    kZelImageSrc source;
    ZelPropertyID size;
  } sources[] = {{kZelImageSrc_Thumbnail, kZelPropertyThumbnailSize},
                 {kZelImageSrc_Preview, kZelPropertyPreviewSize},
                 {kZelImageSrc_DCFThumbnail, kZelPropertyDCFThumbnailSize}};
  for (const Kind& kind : All()) {
    const bool raw = kind.kind == kZelFileKind_OR2 || kind.kind == kZelFileKind_OR3;
    if (!raw && kind.kind != kZelFileKind_JPEG && kind.kind != kZelFileKind_TIFF) continue;
    OpenedPhoto photo(Text(kind.bytes), kind.name);
    for (const auto& [source, id] : sources) {
      if (raw && source == kZelImageSrc_Thumbnail) continue;  // developed from the RAW data
      SCOPED_TRACE(std::string(kind.name) + ", source " + std::to_string(source));
      tagZelSize size{};
      ASSERT_EQ(ZelGetPropertyData(photo.server, id, 0, sizeof size, &size), kZelError_None);
      ZelHandle image = nullptr;
      EXPECT_EQ(
          ZelProcessImage(photo.server, source, kZelProcessLV_All,
                          {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)}, size, &image),
          kZelError_None)
          << size.width << " x " << size.height;
      if (image) ZelRelease(image);
    }
  }
}

TEST_F(PhotoKinds, ADamagedThumbnailIsMadeFromThePhoto) {
  PhotoFile file = JpegPhoto();
  const auto sizes = [&] {
    const OpenedPhoto photo(Text(file.bytes));
    std::vector<std::pair<uint32_t, uint32_t>> found;
    for (const kZelImageSrc source : {kZelImageSrc_Thumbnail, kZelImageSrc_DCFThumbnail}) {
      ZelHandle image = nullptr;
      EXPECT_EQ(ZelProcessImageEx(photo.server, source, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                                  nullptr, &image),
                kZelError_None);
      const auto thumbnail = ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
      if (thumbnail) found.emplace_back(thumbnail->ValidWidth(), thumbnail->ValidHeight());
    }
    return found;
  };
  const auto whole = sizes();
  const Place thumbnail = file.at("thumbnail");
  std::fill_n(file.bytes.begin() + static_cast<ptrdiff_t>(thumbnail.offset + 2), thumbnail.size - 2, uint8_t{0x55});
  EXPECT_EQ(sizes(), whole);
}

// Whatever is wrong with one picture in a file, the photo and its settings stay usable.
TEST_F(PhotoKinds, ADamagedPreviewHarmsNothingElse) {
  PhotoFile file = Or2Photo();
  const auto develop = [](const OpenedPhoto& photo, kZelImageSrc source) {
    ZelHandle image = nullptr;
    const ZelError error = ZelProcessImageEx(photo.server, source, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                             {0, 0, 16, 8}, {16, 8}, nullptr, &image);
    EXPECT_EQ(error == kZelError_None, image != nullptr);
    if (image) ZelRelease(image);
    return error;
  };
  EXPECT_EQ(develop(OpenedPhoto(Text(file.bytes), "photo.or2"), kZelImageSrc_Preview), kZelError_None);

  const Place preview = file.at("preview");
  std::fill_n(file.bytes.begin() + static_cast<ptrdiff_t>(preview.offset), preview.size, uint8_t{0x55});
  OpenedPhoto photo(Text(file.bytes), "photo.or2");
  EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 1.5), kZelError_None);
  EXPECT_EQ(develop(photo, kZelImageSrc_Preview), kZelError_NotAnImage);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyExposureCompensation), 1.5);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Open("photo.or2");
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyExposureCompensation), 1.5);
}

using Decoding = Started;
TEST_F(Decoding, TheFilterAgainstBlocksChangesCoarseFilesOnly) {
  for (const auto& [options, changes] : {std::pair{CompressOptions{.quality = 30}, true},
                                         {{.quality = 98}, false},
                                         {{.quality = 30, .scans = Scans::Progressive}, false}}) {
    const Bytes file = CompressJpeg(PhotoPixels(160, 120), 160, 120, options);
    const OpenedPhoto photo(file);
    const auto plain = photo.Develop();
    ASSERT_EQ(Set(photo.server, kZelPropertyDecodeOption, 16u), kZelError_None);
    const auto filtered = photo.Develop();
    ASSERT_TRUE(plain && filtered);
    bool differs = false;
    for (size_t y = 0; y < 120; ++y)
      differs |=
          std::memcmp(plain->planes[1] + y * plain->rowBytes, filtered->planes[1] + y * filtered->rowBytes, 160) != 0;
    EXPECT_EQ(differs, changes) << options.quality;
  }
}

TEST_F(PhotoKinds, RawFilesGiveTheirEmbeddedPreview) {
  for (Kind& kind : All()) {
    if (kind.kind != kZelFileKind_TIFFRAW && kind.kind != kZelFileKind_OR2 && kind.kind != kZelFileKind_OR3) continue;
    SCOPED_TRACE(kind.name);
    // Without compression, and at the end of its file: the shot has a black corner.
    if (kind.kind == kZelFileKind_TIFFRAW) std::fill_n(kind.bytes.rbegin(), 60, uint8_t{0});
    OpenedPhoto photo(Text(kind.bytes), kind.name);
    Handle picture, stream;
    const auto size = Get<tagZelSize>(photo.server, kZelPropertyPreviewSize);
    const tagZelRect all{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
    ASSERT_EQ(ZelProcessImage(photo.server, kZelImageSrc_Preview, kZelProcessLV_All, all, size, &picture),
              kZelError_None);
    EXPECT_EQ(As<CZelImage>(ObjectOf(picture))->ValidWidth(), size.width);
    ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
    EXPECT_EQ(ZelGetEmbeddedImage(photo.server, 2, stream), kZelError_None);
  }
}

TEST_F(PhotoKinds, AJpegFileIsItsOwnThumbnailAlsoWhenAnotherProgramAddsOne) {
  JpegOptions options;
  options.withThumbnail = false;
  const OpenedPhoto photo(JpegPhoto(options).bytes);
  ASSERT_EQ(Get<double>(photo.server, kZelPropertySaturation), 100);
  const std::string longer = Text(JpegPhoto().bytes);
  photo.folder.Write("photo.jpg", longer);
  Handle copy;
  ASSERT_EQ(ZelCreateMemoryStream(0, &copy), kZelError_None);
  ASSERT_EQ(ZelGetEmbeddedImage(photo.server, 3, copy), kZelError_None);
  EXPECT_EQ(As<CZelMemoryStream>(ObjectOf(copy))->view().size(), longer.size());
}
