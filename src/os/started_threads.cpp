/*
 * Gives the calling thread a marked name while `start` runs, then looks for that name among the
 * threads of the process.
 */
#include "os/started_threads.h"

#include <pthread.h>

#include <atomic>
#include <fstream>
#include <string>
#include <vector>

#include "os/folder.h"
#include "os/text.h"

namespace zel::os {

bool StartsThreads(const std::function<void()>& start) {
  // New threads have the name of the one that starts them.
  static std::atomic<uint32_t> calls = 0;
  // The number keeps threads of earlier calls from matching. Ten digits at most make 15
  // characters, the longest name a thread can have.
  const std::string mark = "start" + std::to_string(calls++);
  char usual[16] = {};
  pthread_getname_np(pthread_self(), usual, sizeof usual);
  pthread_setname_np(pthread_self(), mark.c_str());
  start();
  // Must precede the search, or the calling thread would match itself.
  pthread_setname_np(pthread_self(), usual);

  std::vector<FolderEntry> threads;
  if (ListFolder(u"/proc/self/task", threads) != kSystemError_None) return false;
  for (const FolderEntry& thread : threads) {
    std::string name;
    std::getline(std::ifstream("/proc/self/task/" + BytesFromWide(thread.name) + "/comm"), name);
    if (name == mark) return true;
  }
  return false;
}

}  // namespace zel::os
