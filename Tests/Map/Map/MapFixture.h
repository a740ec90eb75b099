/*
 * Gives map tests short ways to join a server under a name, reach the map manager and player of a
 * world, and make, add and list markers.
 */
#pragma once

#include "Buildings.h"
#include "FindActor.h"
#include "KRGameState.h"
#include "Map/KRHighlightedMarker.h"
#include "Map/KRMapManager.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SetValue.h"
#include "StateOf.h"

/** The start map, with players at clients. */
class FMapFixture : public FBuildingFixture
{
public:
	/* The line conditions are not part of the fixture and would outlast it, so the defaults are
	   put back for the next test. */
	~FMapFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	static AKRMapManager& MapOf(UWorld* World) { return *AKRMapManager::Get(World); }
	static AKRPlayerController& PlayerOf(FTestWorld& World) { return *CastChecked<AKRPlayerController>(World.GetPlayer()); }

	FTestWorld& Connect(FTestWorld& Server, const TCHAR* Name) { return OpenClient(Server, FString(TEXT("?Name=")) + Name); }

	static FMapMarker MakeMarker(const FString& Name, const FVector& Location, ERepresentationType Type = ERepresentationType::RT_MapMarker)
	{
		FMapMarker Marker;
		Marker.Name = Name;
		Marker.Location = Location;
		Marker.MapMarkerType = Type;
		Marker.IconID = 5;
		return Marker;
	}
	/* Returns the marker that the manager hands back, not the one passed in. A refused marker
	   fails the test but does not stop it. */
	static FMapMarker AddMarker(UWorld* World, const FString& Name, const FVector& Location = FVector::ZeroVector)
	{
		FMapMarker Added;
		EXPECT_TRUE(MapOf(World).AddNewMapMarker(MakeMarker(Name, Location), Added));
		return Added;
	}

	/** Returns the names of all markers, in the order of their slots. */
	static TArray<FString> GetMarkerNames(UWorld* World)
	{
		TArray<FString> Names;
		for (const FMapMarker& Marker : MapOf(World).GetMapMarkerSlots())
		{
			/* Unused slots are skipped, so the index of a name is not its slot number. */
			if (Marker.IsValid())
			{
				Names.Add(Marker.Name);
			}
		}
		return Names;
	}
};
