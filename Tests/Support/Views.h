#pragma once

#include "WorldFixture.h"

class AActor;
class AKRBuildable;

/** The values of an object as text, by their path: "StorageInventory.mInventoryStacks[2].NumItems". */
using FSavedValues = TMap<FString, FString>;

/** A part of a text for which a comparison makes an exception. */
struct FException
{
	const TCHAR* Text;
	const TCHAR* Reason;
};
bool IsExcepted(const FString& Text, TConstArrayView<FException> Exceptions);

/** Returns the buildings that are neither dismantled nor temporaries of lightweights. */
TArray<AKRBuildable*> FindStandingBuildings(UWorld* World);

/** Returns the server's controller of a client, or null if the client is no longer connected. */
APlayerController* GetServerController(const FTestWorld& Client);
/** These return the object that stands for the same thing at the other end of a client's connection, or null. */
UObject* FindOnServer(const FTestWorld& Client, const UObject* Object);
UObject* FindOnClient(const FTestWorld& Client, const UObject* Object);

/** Which values of an actor are compared. */
enum class EViewedValues
{
	All,
	/** Without those that a client may know only because it has had the actor's window open. */
	WithoutWindows,
};

/**
 * Compares what two clients show of the actors that both of them know: the replicated values, what the functions return that windows and content ask, and the
 * colours of the meshes. Also finds buildings that one of them still shows although they are gone. Takes two seconds, and leaves out what changes in that time.
 *
 * Returns one line for each difference, with one actor as its example. The condition chooses the server's actors that are compared.
 */
FString DescribeDifferentViews(
	FWorldFixture& Fixture, FTestWorld& Server, FTestWorld& First, FTestWorld& Second, TFunctionRef<bool(AActor&)> IsCompared = [](AActor&) { return true; },
	EViewedValues Viewed = EViewedValues::All);

/**
 * Finds the things in an area that a client does not show, such as pickups, crates and vehicles, and those that it still shows anywhere although they are gone.
 * Returns one line for each.
 */
FString DescribeWrongThings(const FTestWorld& Server, const FTestWorld& Client, const FBox& Area);

/**
 * Finds the belts on which a client shows other items than the server has. Returns one line for each run of belts. A client that has fallen behind needs two
 * seconds to notice it.
 */
FString DescribeWrongBelts(const FTestWorld& Server, const FTestWorld& Client);

/** Compares an actor whose window a client has open with the server's, in the same way. */
FString DescribeWrongWindow(FWorldFixture& Fixture, const FTestWorld& Client, AActor* Actor);
