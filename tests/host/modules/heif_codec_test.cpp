/*
 * Writes and reads a HEIF picture while the host names different places for the codec. Without a
 * path encoding fails; then each pass sets the decoder and encoder paths to the codec's file, to a
 * file that does not exist or to the folder, and encoding and developing must both work or both
 * fail.
 */
#include "tests/host/modules/installation.h"

using namespace zel::test;

using HeifCodec = WithModules;

// The installation of these tests has no module for HEIF pictures of its own.
TEST_F(HeifCodec, IsTheFileOrLiesInTheFolderThatTheHostNames) {
  const HostPhoto shot(ChartFile(), "photo.or2");
  const HostPicture picture = shot.Develop();
  const std::filesystem::path file = Folder() / "picture.hif";
  const auto encode = [&] {
    return ZelEncodeImageEx(shot, picture, nullptr, kZelEncodeFormat_HEIF, 5, 0, 0, nullptr, file.u16string().c_str());
  };
  EXPECT_NE(encode(), kZelError_None);
  // A working place comes first, because the pass without a codec still opens the picture.hif
  // written before it.
  for (const auto& [place, found] :
       {std::pair{BuiltFolder() / "ZelHeif.so", true}, {BuiltFolder() / "Nowhere.so", false}, {BuiltFolder(), true}}) {
    SCOPED_TRACE(place);
    const std::u16string path = place.u16string();
    // The size is in bytes: two for each UTF-16 unit and two for the closing zero.
    for (const ZelPropertyID id : {kZelPropertyHEIFDecoderPath, kZelPropertyHEIFEncoderPath})
      ASSERT_EQ(ZelSetSystemPropertyData(id, 0, static_cast<uint32_t>(2 * path.size() + 2), path.c_str()), 0u);
    EXPECT_EQ(encode() == kZelError_None, found);
    Handle stream, photo, image;
    ASSERT_EQ(ZelCreateFileStreamA(file.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream), 0u);
    ASSERT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
    const ZelError developed = ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                                 kZelProcessLV_All, {}, {}, nullptr, &image);
    EXPECT_EQ(developed == kZelError_None, found);
  }
}
