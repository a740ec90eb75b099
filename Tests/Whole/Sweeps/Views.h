#pragma once

#include "SweepFixture.h"

/**
 * Compares what two clients show of the actors that both of them know: the replicated values, what the functions return that windows and content ask, and the
 * colours of the meshes. Also finds buildings that one of them still shows although they are gone. Takes two seconds, and leaves out what changes in that time.
 *
 * Returns one line for each difference, with one actor as its example.
 */
FString DescribeDifferentViews(FSweepFixture& Fixture, FTestWorld& Server, FTestWorld& First, FTestWorld& Second);

/** Compares an actor whose window a client has open with the server's, in the same way. */
FString DescribeWrongWindow(FSweepFixture& Fixture, const FTestWorld& Client, AActor* Actor);
