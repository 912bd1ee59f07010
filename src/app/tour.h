// What a player does around a run, by the client's own buttons and against a lobby server on this machine: the way into
// the town, what there is to do there, and the way into the run. Each feature adds its steps.
#pragma once

#include <functional>
#include <string>

#include "app/hand.h"
#include "app/lobby/lobby_server.h"

class Tour {
 public:
  // The client connects to it once it boots.
  Tour(std::function<void()> nextFrame, std::function<void(const std::string&)> tell);
  ~Tour();
  void Settle() { server.Settle(); }  // before each picture

  void ComeIn();    // registers, logs in, and stands in the town
  void LookIn();    // at what he owns, and at what is for sale
  void Work();      // at what grows there between his runs
  void Forge();     // a weapon, which he takes along
  void SetOut();    // begins a run
  void ComeBack();  // from the run

 private:
  void WaitForScene();
  void Wait(int frames);
  void Visit(const char* opens, const char* closes);  // a window, by its buttons
  void FeedAnimal();
  void TalkTo(int person);  // to the end, about his task
  void ClaimAchievement();
  LobbyServer server;
  std::function<void()> nextFrame;
  std::function<void(const std::string&)> tell;
  Hand hand;
};
