#include "os/started_threads.h"

#include <pthread.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <string>

namespace zel::os {

bool StartsThreads(const std::function<void()>& start) {
  // New threads have the name of the one that starts them.
  static std::atomic<uint32_t> calls = 0;
  const std::string mark = "start" + std::to_string(calls++);
  char usual[16] = {};
  pthread_getname_np(pthread_self(), usual, sizeof usual);
  pthread_setname_np(pthread_self(), mark.c_str());
  start();
  pthread_setname_np(pthread_self(), usual);

  std::error_code error;
  for (std::filesystem::directory_iterator thread("/proc/self/task", error), end; !error && thread != end;
       thread.increment(error)) {
    std::string name;
    std::getline(std::ifstream(thread->path() / "comm"), name);
    if (name == mark) return true;
  }
  return false;
}

}  // namespace zel::os
