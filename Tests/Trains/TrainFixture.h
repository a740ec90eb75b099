#pragma once

#include "FindActor.h"
#include "Keys.h"
#include "Net/NetSocket.h"
#include "SetValue.h"
#include "Trains.h"
#include "Walkers.h"

/** Plays with trains on flat ground. Vehicles stand 1600 and 1400 long on tracks along the X axis. */
class FTrainFixture : public FWalkerFixture
{
protected:
	static constexpr float Kmh = 100000.f / 3600.f;

	virtual ~FTrainFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestWorld& OpenLine(ENetMode NetMode = NM_DedicatedServer)
	{
		Server = &OpenWorld(CourseMap, { NetMode });
		return *Server;
	}

	AKRRailroadSubsystem& Railroad() const { return *AKRRailroadSubsystem::Get(Server->Get()); }

	/** Lays a straight line of this many tracks, each 6,000 long, from the origin along the X axis. It has power. */
	TArray<AKRBuildableRailroadTrack*> LayPoweredLine(int32 NumTracks)
	{
		TArray<FVector> Points;
		for (int32 Index = 0; Index <= NumTracks; ++Index)
		{
			Points.Add(FVector(6000.0 * Index, 0, 0));
		}
		const TArray<AKRBuildableRailroadTrack*> Tracks = LayLine(*Server, Points);
		PowerTracks(Tracks[0]);
		Tick();
		return Tracks;
	}

	FTestWorld* Server = nullptr;
};
