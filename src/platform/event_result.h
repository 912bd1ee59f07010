// What the handlers of events return. Component and IGEventListener say which handlers come next.
#pragma once

constexpr bool eventConsumed = true;   // the next handlers don't get the event
constexpr bool eventPassedOn = false;  // they get it, too
