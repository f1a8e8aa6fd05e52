// What a host sees of a photo that misbehaves: a double stands in for the photo.
#include <new>

#include "imageserver/image_server_interface.h"
#include "tests/api/started_library.h"

using namespace zel;

namespace {

class Double : public ICZelImageServer {
 public:
  bool IsPackage() const override { return false; }
  ZelError GetMemoryRecipe(CZelRecipe&) override { return kZelError_None; }
  ZelError GetPropertyData(ZelPropertyID id, uint32_t, uint32_t, void* data) override {
    if (id != kZelPropertyFileKind) return kZelError_NotSupported;
    *static_cast<uint32_t*>(data) = kind;
    return kZelError_None;
  }
  ZelError ProcessImageEx(kZelImageSrc, kZelProcessSequenceType, kZelProcessLV, tagZelRect, tagZelSize,
                          CZelProcessImageInfo*, Image& image) override {
    image = made = CZelImage::CreateDummy({4, 4});
    return behave();
  }
  ZelError ProcessImageWithImageEx(CZelImage&, kZelProcessSequenceType, kZelProcessLV, tagZelRect, tagZelSize,
                                   CZelProcessImageInfo*, Image&) override {
    return behave();
  }

  uint32_t kind = kZelFileKind_JPEG;
  ZelError (*behave)() = [] { return kZelError_None; };
  Image made;
  // References to the picture beside the double's own.
  uint32_t references() const {
    made->Retain();
    return made->Release() - 1;
  }
};

struct Processing : Started {};

}  // namespace

TEST_F(Processing, FailedCallsLeaveNoPicture) {
  auto photo = MakeZel<Double>();
  const ZelHandle server = HandleOf(photo.get());
  const struct {
    uint32_t code;
    ZelError (*behave)();
  } cases[] = {
      {5, []() -> ZelError { throw CZelException(kZelError_Stopped); }},
      {3, []() -> ZelError { throw std::bad_alloc(); }},
      {2, []() -> ZelError { throw 1; }},
      {13, [] { return kZelError_DataMissing; }},
  };
  const auto process = [&](ZelHandle* image) {
    return ZelProcessImage(server, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, 4, 4}, {4, 4}, image);
  };
  for (const auto& [code, behave] : cases) {
    photo->behave = behave;
    ZelHandle image = server;  // whatever the host's variable held before is none of the engine's business
    EXPECT_EQ(process(&image), code);
    EXPECT_EQ(image, nullptr);
    EXPECT_EQ(photo->references(), 0u);
  }
  photo->behave = [] { return kZelError_None; };
  {
    Handle image;
    EXPECT_EQ(process(&image), kZelError_None);
    EXPECT_EQ(photo->references(), 1u);
  }
  EXPECT_EQ(photo->references(), 0u);
  EXPECT_EQ(ZelRetain(server), 2u);
  EXPECT_EQ(ZelRelease(server), 1u);

  ZelHandle image = nullptr;
  photo->kind = kZelFileKind_Unknown;
  EXPECT_EQ(process(&image), kZelError_NotAnImage);
}

TEST_F(Processing, OtherObjectsAreNoPhotos) {
  Handle recipe, stream, image;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelCreateMemoryStream(4, &stream), kZelError_None);
  EXPECT_EQ(ZelProcessImageEx(recipe, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                              nullptr, &image),
            kZelError_NotAnImage);
  EXPECT_EQ(ZelGetEmbeddedImage(recipe, 0, stream), kZelError_NotAnImage);
  EXPECT_EQ(ZelCommitRecipe(recipe), kZelError_NotSupported);
  EXPECT_EQ(ZelApplyCopyStamp(recipe, nullptr, {}, {}), kZelError_NotSupported);
  EXPECT_EQ(ZelLock(stream), kZelError_NotSupported);
  EXPECT_EQ(ZelSetDevelopQuality(stream, 1), kZelError_NotSupported);
  Handle photo;
  ASSERT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
  EXPECT_EQ(ZelResetCopyStampProcess(photo), kZelError_NullPointer);
  ZelHandle lock = nullptr;
  EXPECT_EQ(ZelGetLockObjectFromImageServer(photo, &lock), kZelError_None);
  EXPECT_EQ(ZelLock(lock), kZelError_None);
  EXPECT_EQ(ZelUnlock(lock), kZelError_None);
  EXPECT_EQ(ZelUnlock(lock), kZelError_None);  // once too often
}

TEST_F(Processing, AnArrayOfPhotosTravelsThroughAStream) {
  Handle file, photo, photos, stream, again;
  ASSERT_EQ(ZelCreateMemoryStream(4, &file), kZelError_None);
  ASSERT_EQ(ZelCreateImageServer(file, &photo), kZelError_None);
  ASSERT_EQ(ZelCreateImageServerArray(&photos), kZelError_None);
  ASSERT_EQ(ZelAddImageServerArray(photos, photo), kZelError_None);
  ASSERT_EQ(ZelCreateMemoryStream(64, &stream), kZelError_None);
  ASSERT_EQ(ZelSerialize(photos, stream), kZelError_None);
  ASSERT_EQ(As<CZelStream>(ObjectOf(stream))->Seek(0, CZelStream::Origin::Begin), kZelError_None);

  ASSERT_EQ(ZelCreateImageServerArray(&again), kZelError_None);
  ASSERT_EQ(ZelDeserialize(stream, again), kZelError_None);
  ZelHandle found = nullptr;
  ASSERT_EQ(ZelGetImageServerArrayItem(again, 0, &found), kZelError_None);
  EXPECT_EQ(ObjectOf(found), ObjectOf(photo));
}

TEST_F(Processing, SettingsOfOneRequestHaveARecipeOfTheirOwn) {
  Handle info, recipe;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  EXPECT_EQ(Set(info, kZelPropertyExposureCompensation, 1.0), kZelError_DataMissing);
  EXPECT_EQ(ZelSetRecipe(nullptr, info), kZelError_None);
  EXPECT_EQ(Set(info, kZelPropertyExposureCompensation, 1.0), kZelError_None);
  Handle copy;
  ASSERT_EQ(ZelSetDevelopThreadCount(info, 3), kZelError_None);
  ASSERT_EQ(ZelCopyObject(info, &copy), kZelError_None);
  auto* original = As<CZelProcessImageInfo>(ObjectOf(info));
  auto* clone = As<CZelProcessImageInfo>(ObjectOf(copy));
  EXPECT_EQ(clone->values.threadCount, 3u);
  EXPECT_EQ(clone->recipe, original->recipe);
}
