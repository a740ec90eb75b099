#pragma once

#include <gtest/gtest.h>

class UWorld;

/**
 * Derives the circuits, pipe networks, conveyor runs, chains, track graphs and signal blocks of a server's world from the connections alone, and compares
 * them with the live ones. The subsystems apply a change in their next tick, so let a frame pass after building, dismantling or loading.
 */
testing::AssertionResult NetworksMatchConnections(UWorld* World);
