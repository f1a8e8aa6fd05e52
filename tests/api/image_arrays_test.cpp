/*
 * Checks that arrays of images and of image servers hold a reference to what is put in, give it
 * back when cleared, and refuse handles of another kind.
 */
#include <gtest/gtest.h>

#include "image/image.h"

using zel::HandleOf;

TEST(ImageArrayFunctions, KeepTheirElementsAliveAndTakeNoOthers) {
  auto image = CZelImage::CreateDummy({4, 4});
  ZelHandle images = nullptr, servers = nullptr, item = nullptr;
  ASSERT_EQ(ZelCreateImageArray(&images), kZelError_None);
  ASSERT_EQ(ZelCreateImageServerArray(&servers), kZelError_None);
  EXPECT_EQ(ZelAddImageArrayItem(images, HandleOf(image.get())), kZelError_None);
  // Null is a valid element and counts as one, hence the 2 below.
  EXPECT_EQ(ZelAddImageArrayItem(images, nullptr), kZelError_None);
  EXPECT_EQ(ZelAddImageArrayItem(images, images), kZelError_NullPointer);
  EXPECT_EQ(ZelAddImageServerArray(servers, HandleOf(image.get())), kZelError_NullPointer);
  // Retain returns the new count: the test's own reference, the array's and this one. The Release
  // takes the last back, so the pair just reads the count.
  EXPECT_EQ(image->Retain(), 3u);
  EXPECT_EQ(image->Release(), 2u);

  uint32_t count = 0;
  EXPECT_EQ(ZelGetArrayCount(images, &count), kZelError_None);
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(ZelGetArrayCount(HandleOf(image.get()), &count), kZelError_NullPointer);
  EXPECT_EQ(ZelGetImageArrayItem(images, 0, &item), kZelError_None);
  EXPECT_EQ(item, HandleOf(image.get()));
  EXPECT_EQ(ZelGetImageArrayItem(images, 2, &item), kZelError_IndexOutOfRange);
  EXPECT_EQ(ZelGetImageArrayItem(item, 0, &item), kZelError_NullPointer);
  EXPECT_EQ(item, HandleOf(image.get()));  // a failed call leaves it

  EXPECT_EQ(ZelClearArray(images), kZelError_None);
  // The array's reference is gone.
  EXPECT_EQ(image->Retain(), 2u);
  EXPECT_EQ(image->Release(), 1u);
  for (ZelHandle array : {images, servers}) EXPECT_EQ(zel::ObjectOf(array)->Release(), 0u);
}
