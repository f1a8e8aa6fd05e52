/*
 * Writes arrays of pictures and of image servers to a memory stream and reads them back. Pictures
 * travel with their content, servers as handles that must still belong to a living object.
 */
#include "image/image_array.h"

#include <gtest/gtest.h>

#include "core/memory_stream.h"

namespace {

struct Server : CZelObject {
  Server() : CZelObject(kZelObjectType_ImageServer) {}
  const zel::LiveImageServer live{this};
};

// Writing leaves the position at the end, so reading has to start over.
void Rewind(CZelStream& stream) { EXPECT_EQ(stream.Seek(0, CZelStream::Origin::Begin), kZelError_None); }

}  // namespace

TEST(ImageArray, PicturesComeBackAndEmptyElementsAreLeftOut) {
  CZelImageArray images, read;
  images.Append(CZelImage::CreateDummy({20, 10}));
  images.Append(nullptr);
  images.Append(CZelImage::CreateDummy({5, 5}));
  CZelMemoryStream stream;
  ASSERT_EQ(images.Write(stream), kZelError_None);
  Rewind(stream);
  ASSERT_EQ(read.Read(stream), kZelError_None);
  ASSERT_EQ(read.Count(), 2u);
  EXPECT_EQ((*read.Item(1))->width, 5u);
}

TEST(ImageServerArray, TakesHandlesOfLivingServersOnly) {
  auto server = zel::MakeZel<Server>();
  CZelImageServerArray servers, read;
  servers.Append(server);
  CZelMemoryStream stream;
  ASSERT_EQ(servers.Write(stream), kZelError_None);
  Rewind(stream);
  ASSERT_EQ(read.Read(stream), kZelError_None);
  EXPECT_EQ(read.Item(0)->get(), server.get());

  servers.Clear();
  read.Clear();
  // A count of 2 after this call means that only `server` held the object, so clearing the arrays
  // gave back their references.
  EXPECT_EQ(server->Retain(), 2u);
  EXPECT_EQ(server->Release(), 1u);
  server = nullptr;
  // The stream still holds the old handle, which must be refused without adding an element.
  Rewind(stream);
  EXPECT_EQ(read.Read(stream), kZelError_InvalidObject);
  EXPECT_EQ(read.Count(), 0u);
}
