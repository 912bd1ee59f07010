/*
 * Lets any thread hand work to the main thread: tasks wait under taskLock until Update() takes
 * them all and runs them in the order of their arrival.
 */
#include "shell/app/game_boot.h"

#include "core/framework/game_updater.h"
#include "platform/extract_if.h"
#include "platform/failure.h"
#include "platform/thread.h"

// --- random numbers

SharedRandom& CGameBoot::Randoms() {
  static SharedRandom randoms;
  return randoms;
}

// --- tasks from other threads

namespace {

struct Task {
  uint64_t id;
  CGameBoot::Action action;
};
std::mutex taskLock;
std::vector<Task> tasks;
uint64_t lastTask = 0;

}  // namespace

uint64_t CGameBoot::AddTaskInMainThread(Action task) {
  const std::lock_guard guard(taskLock);
  tasks.push_back({++lastTask, std::move(task)});
  return lastTask;
}

void CGameBoot::RemoveTaskInMainThread(uint64_t task) {
  std::vector<Task> removed;  // destroyed after the lock is free: a task's values may add or remove tasks when they end
  const std::lock_guard guard(taskLock);
  removed = ExtractIf(tasks, [&](const Task& waiting) { return waiting.id == task; });
}

bool CGameBoot::IsInMainThead() { return ThreadId() == ID_MainThread; }

static std::vector<Task> TakeTasks() {
  const std::lock_guard guard(taskLock);
  // Empties the list and frees the lock before a task runs, so tasks can add others, which wait
  // for the next Update().
  return std::exchange(tasks, {});
}

void CGameBoot::Update() {
  CGameMgr::Instance().FollowScreen();
  for (const Task& task : TakeTasks()) {
    try {
      // A task that throws is reported, and those after it still run.
      task.action();
    } catch (...) { ReportFailure("TaskInMainThread ERROR"); }
  }
}

// The returned tasks are destroyed here, when the lock is free again.
void CGameBoot::DropTasks() { TakeTasks(); }
