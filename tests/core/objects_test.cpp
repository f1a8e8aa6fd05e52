/*
 * Exercises the core objects through their public calls and checks error codes, byte layouts and
 * reference counts. Storage is tested as a round trip: one object writes to a stream, the stream
 * is set back to its start, and another object reads from it. Lifetime is observed through the
 * numbers that Retain and Release return, so those calls both measure and change the count. The
 * progress tests swap the callback of an object for a wrapper's and check that the original is put
 * back.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "core/arrays.h"
#include "core/blob.h"
#include "core/dictionary.h"
#include "core/file_stream.h"
#include "core/list.h"
#include "core/lock.h"
#include "core/memory_stream.h"
#include "core/property_helpers.h"
#include "core/weighted_progress.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

// Hands back the same stream, so that going to the start and reading fit into one expression. A
// failed Seek is recorded, but the test goes on.
CZelMemoryStream& Rewound(CZelMemoryStream& stream) {
  EXPECT_EQ(stream.Seek(0, CZelStream::Origin::Begin), kZelError_None);
  return stream;
}

}  // namespace

TEST(Blob, KeepsItsLimitsAndItsZeroTail) {
  EXPECT_FALSE(CZelData::Create(0));
  EXPECT_FALSE(CZelData::Create(CZelData::kSizeLimit));
  EXPECT_TRUE(CZelData::CreateEmpty()->valid());
  const auto blob = CZelData::Create(1);
  EXPECT_EQ(blob->SetData("x", 0), kZelError_NullPointer);
  // Without a source the 16 bytes are zeroed. The next check reads 20 bytes, because four zero
  // bytes must follow the data and stay readable.
  EXPECT_EQ(blob->SetData(nullptr, 16, 13), kZelError_None);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(blob->data()), 20), std::string(20, '\0'));
  uint8_t buffer[16];
  EXPECT_EQ(blob->GetPropertyData(0, 0, 16, buffer), kZelError_None);
  // The size must match exactly: 15 bytes asked from a blob of 16 is an error, not a cut copy.
  EXPECT_EQ(blob->GetPropertyData(0, 0, 15, buffer), kZelError_SizeMismatch);
  const auto clone = blob->Clone();
  // The clone answers 0 although the blob was given type code 13, so Clone does not carry the type
  // code over.
  EXPECT_EQ(As<CZelData>(clone.get())->typeCode(), 0u);
  // A refused size still costs the old content: the blob had 16 bytes and is empty afterwards.
  EXPECT_EQ(blob->SetData(nullptr, CZelData::kSizeLimit), kZelError_OutOfMemory);
  EXPECT_EQ(blob->size(), 0u);
  EXPECT_EQ(CreateTypeData(8, 13)->typeCode(), 13u);
}

// On a closed file, too, where every single read would start at the beginning.
TEST(Blob, ComesBackFromAStream) {
  const TemporaryFolder folder;
  const auto file =
      ZelNewFileStream(folder.wide("blob"), CZelFileStream::Creation::CreateAlways, CZelFileStream::Access::ReadWrite);
  const auto blob = CZelData::CreateFrom("text", 4, 2), read = CZelData::CreateEmpty();
  ASSERT_EQ(blob->Write(*file), kZelError_None);
  // Four bytes of size, four bytes of type code, lowest byte first, then the text: 4 + 4 + 4 = 12
  // bytes, with no terminator stored.
  EXPECT_EQ(folder.Read("blob"), std::string("\4\0\0\0\2\0\0\0text", 12));
  ASSERT_EQ(read->Read(*file), kZelError_None);
  // Comparing as a C string works because of the zero tail behind the four bytes.
  EXPECT_STREQ(reinterpret_cast<char*>(read->data()), "text");
  EXPECT_EQ(read->typeCode(), 2u);

  CZelMemoryStream memory;
  ASSERT_EQ(CZelData::CreateEmpty()->Write(memory), kZelError_None);
  // An empty blob stores its size and no type code. That is why reading it back sets the size to 0
  // and leaves the reader's type code at 2.
  EXPECT_EQ(memory.view().size(), 4u);
  ASSERT_EQ(read->Read(Rewound(memory)), kZelError_None);
  EXPECT_EQ(read->size(), 0u);
  EXPECT_EQ(read->typeCode(), 2u);
}

TEST(StoredCounts, ReserveNothingThatTheStreamDoesNotHold) {
  char bytes[12];
  // The first four bytes read as a count of 0xFFFFFFFF. A reader that reserved memory for that
  // count before looking at the stream would ask for gigabytes.
  std::memset(bytes, 0xFF, sizeof bytes);
  CZelMemoryStream stream(sizeof bytes, bytes);
  const auto blob = CZelData::CreateFrom("old", 3);
  EXPECT_EQ(blob->Read(stream), kZelError_ShortRead);
  EXPECT_EQ(blob->size(), 0u);
  CZelFaceInfoArray faces;
  EXPECT_EQ(faces.Read(Rewound(stream)), kZelError_ShortRead);
  EXPECT_EQ(faces.Count(), 0u);
  CZelNumberArray numbers;
  EXPECT_EQ(numbers.Read(Rewound(stream)), kZelError_ShortRead);
  // After the count 12 - 4 = 8 bytes are left, which is two whole numbers. They stay in the array
  // although the call reports a short read.
  EXPECT_EQ(numbers.Count(), 2u);
}

TEST(Arrays, AreStoredAsCountAndElementsAndReadBehindWhatIsThere) {
  CZelNumberArray numbers;
  for (uint32_t number : {1, 2, 3}) numbers.Append(number);
  CZelMemoryStream stream;
  ASSERT_EQ(numbers.Write(stream), kZelError_None);
  const uint32_t stored[] = {3, 1, 2, 3};
  ASSERT_EQ(stream.view().size(), sizeof stored);
  EXPECT_EQ(std::memcmp(stream.GetBuffer(), stored, sizeof stored), 0);
  // Read appends instead of replacing, so the 9 stays in front. Whoever wants the stored elements
  // alone must start with an empty array.
  CZelNumberArray more;
  more.Append(9);
  ASSERT_EQ(more.Read(Rewound(stream)), kZelError_None);
  EXPECT_EQ(std::vector<uint32_t>(more.begin(), more.end()), (std::vector<uint32_t>{9, 1, 2, 3}));
  // Four elements have the indexes 0 to 3; index 4 answers null.
  EXPECT_EQ(more.Item(4), nullptr);
  more.Clear();
  EXPECT_EQ(more.Count(), 0u);

  CZelPathArray paths;
  EXPECT_EQ(paths.Write(stream), kZelError_NotSupported);
  EXPECT_FALSE(numbers.Clone());
  CZelFaceInfoArray faces;
  faces.Append(ZelFaceInfo{});
  EXPECT_EQ(As<CZelFaceInfoArray>(faces.Clone().get())->Count(), 1u);
}

TEST(Lists, TakeOverReferencesAndDictionariesDropTheOldest) {
  const auto object = MakeZel<CZelString>(u"x");
  {
    CZelList list;
    list.Append(object);
    list.Append(nullptr);
    EXPECT_EQ(list.Count(), 1u);
    // One reference belongs to the local variable and one to the list, as the null was not added.
    // This Retain makes the third, which the next Append takes over.
    EXPECT_EQ(object->Retain(), 3u);
    // Adopt does not count up, so the extra reference now belongs to the list. Removing one of the
    // two entries leaves 2, and the next Retain answers 3 again.
    list.Append(ZelRef<CZelObject>::Adopt(object.get()));
    list.RemoveAt(0);
    EXPECT_EQ(object->Retain(), 3u);
    EXPECT_EQ(object->Release(), 2u);
  }
  // The list gave its last reference back when it went out of scope: 1 is left, and Retain makes
  // it 2.
  EXPECT_EQ(object->Retain(), 2u);
  EXPECT_EQ(object->Release(), 1u);

  CZelDictionary cache(2);
  // Storing "a" a second time does not make it younger. With room for two, "c" therefore pushes
  // out "a", not "b".
  for (const char16_t* name : {u"a", u"b", u"a", u"c"}) cache.SetForStringKey(name, MakeZel<CZelString>(name));
  EXPECT_EQ(cache.Count(), 2u);
  EXPECT_FALSE(cache.FindByStringKey(u"a"));
  EXPECT_TRUE(cache.FindByStringKey(u"b") && cache.FindByStringKey(u"c"));
  EXPECT_FALSE(cache.FindByStringKey(u"C"));
}

TEST(Locks, AreRecursiveAndSurviveWrongUseAndDeadOwners) {
  const auto lock = MakeZel<CZelLockObject>();
  int counter = 0;
  lock->Lock();
  lock->Lock();
  std::thread other([&] {
    lock->Unlock();  // not the owner: nothing happens
    lock->Lock();
    EXPECT_EQ(counter, 1);
    counter = 2;
    // ends while it holds the lock
  });
  // Gives the other thread time to try its wrong Unlock and to wait in Lock while this thread
  // still holds the lock twice.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  // The first of two Unlocks must not let the other thread in. If it did, that thread could see
  // counter at 0 instead of 1.
  lock->Unlock();
  counter = 1;
  lock->Unlock();
  other.join();
  // The other thread has ended without an Unlock. This Lock must succeed all the same and not wait
  // forever.
  lock->Lock();
  EXPECT_EQ(counter, 2);
  lock->Unlock();
  lock->Unlock();  // once too often
  // A new thread takes the lock, which shows that the surplus Unlock did not leave it in a state
  // where nobody gets in.
  std::thread([&] { LockScope held(*lock); }).join();
}

TEST(PathProperty, NeedsRoomForTheTerminator) {
  CZelPath path;
  EXPECT_EQ(ZelSetPathPropertyData(&path, u"/a.jpg"), kZelError_None);
  EXPECT_EQ(ZelSetPathPropertyData(nullptr, u"x"), kZelError_NullOutput);
  // Sizes are counted in bytes: six characters and the terminator are 7 units, so 14 bytes are
  // enough and 13 are not.
  ZelWChar buffer[7];
  EXPECT_EQ(ZelGetPathPropertyData(&path, 14, buffer), kZelError_None);
  EXPECT_EQ(ViewOf(buffer), u"/a.jpg");
  EXPECT_EQ(ZelGetPathPropertyData(&path, 13, buffer), kZelError_SizeMismatch);
}

TEST(WeightedProgress, AddsStepsUpAndGivesTheCallbackBack) {
  struct Host {
    std::vector<uint32_t> seen;
    bool stops = false;
  } host;
  CZelString object;
  // The lambda captures nothing, because it has to become a plain function pointer. The host
  // reaches it through the context.
  object.progress = {[](uint32_t percent, void* context, uint32_t* stop) {
                       auto* to = static_cast<Host*>(context);
                       to->seen.push_back(percent);
                       if (to->stops) *stop = 1;
                       return 0u;
                     },
                     7, &host};
  const auto before = object.progress;
  {
    CZelPluralProgressWrapper wrapper;
    wrapper.Attach(&object);
    const uint32_t weights[] = {20, 20, 60};
    wrapper.SetStepWeights(weights);
    const auto report = [&](uint32_t percent) {
      uint32_t stop = 0;
      return object.progress.function(percent, object.progress.context, &stop);
    };
    // Steps end at 20, 40 and 100. 50 in the first gives 10, and 100 gives 20. The repeated 100
    // does not finish another step. 50 in the second gives 20 + 10 = 30; the 30 after it would
    // give 26 and is dropped, as the total never goes back. Then follow 40, 40 + 30 = 70, and 100.
    for (const uint32_t percent : {50, 100, 100, 50, 30, 100, 50, 100}) EXPECT_EQ(report(percent), 0u);
    EXPECT_EQ(host.seen, (std::vector<uint32_t>{10, 20, 30, 40, 70, 100}));
    EXPECT_EQ(object.progress.option, 7u);

    host.seen.clear();
    wrapper.SetStepWeights(std::span<const uint32_t>());
    for (int i = 0; i < 20; ++i) report(50);  // stays at 100
    EXPECT_EQ(host.seen.size(), 10u);
  }
  EXPECT_EQ(object.progress.function, before.function);
  EXPECT_EQ(object.progress.context, before.context);

  CZelString other;
  // Declared after both strings and so destroyed before them, while the objects whose callbacks it
  // may have to put back still exist.
  CZelPluralProgressWrapper wrapper;
  wrapper.Attach(&other);
  wrapper.Attach(&object);  // gives the first one back
  // Attaching the same object again must not take the wrapper's own callback for the host's, or a
  // report would end up calling itself.
  wrapper.Attach(&object);
  EXPECT_EQ(other.progress.function, nullptr);
  // The host's function returns 0 and only sets the stop flag; the wrapper turns that flag into an
  // error code for whoever reports.
  host.stops = true;
  uint32_t stop = 0;
  EXPECT_EQ(object.progress.function(50, object.progress.context, &stop), kZelError_Stopped);
}
