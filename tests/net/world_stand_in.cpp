// The battle's world is not part of these tests.
#include "shell/world_stand_in.cpp"
