#pragma once

#include "Builders.h"
#include "Net/NetSocket.h"
#include "PowerGrid.h"
#include "SetValue.h"
#include "Trains.h"

#include <deque>

/** Plays with trains on flat, empty ground. */
class FTrainFixture : public FWalkerFixture
{
protected:
	static constexpr double Kmh = 100000.0 / 3600.0;
	static constexpr float TrackLength = 5000.f;
	/** The western end of the ground, 55,000 from the eastern one. */
	static inline const FVector Origin = FVector(-27500, -10000, 0);

	virtual ~FTrainFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	FTestWorld& OpenServer(const TCHAR* Options = TEXT(""))
	{
		Server = &OpenWorld(FString(CourseMap) + Options);
		return *Server;
	}

	/** Saves the world and starts the server again from the save. The clients must have been closed. */
	void RestartServer()
	{
		Save(*Server);
		CloseWorld(*Server);
		OpenServer(TEXT("?loadgame=Restart"));
	}

	AKRRailroadSubsystem& Railroad() const { return *AKRRailroadSubsystem::Get(Server->Get()); }
	TArray<AKRTrain*> Trains() const
	{
		TArray<AKRTrain*> Found;
		Railroad().GetAllTrains(Found);
		return Found;
	}

	/** Lays a straight line of tracks from a place to the east, and gives it power. Each track climbs by the given height. Returns the tracks. */
	TArray<AKRBuildableRailroadTrack*> LayPoweredLine(const TArray<double>& Climbs, const FVector& Start = Origin)
	{
		TArray<FVector> Points = { Start };
		for (const double Climb : Climbs)
		{
			Points.Add(Points.Last() + FVector(TrackLength, 0, Climb));
		}
		const TArray<AKRBuildableRailroadTrack*> Tracks = LayLine(*Server, Points);
		FirstTrack = Tracks[0];
		PowerTracks(FirstTrack);
		Tick();
		return Tracks;
	}
	/** Does the same over the whole length of the ground. */
	void LayFlatLine() { LayPoweredLine({ 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 }); }

	/** Returns a position at a distance from the start of the line. It faces to the east. */
	FRailroadTrackPosition At(float Distance) const
	{
		float Moved = 0.f;
		FRailroadTrackPosition Position(FirstTrack, 0.f, 1.f);
		AKRRailroadSubsystem::MoveTrackPosition(Position, Distance, Moved, 0.f);
		return Position;
	}

	/** Lets a client join, and seats its player in an engine. */
	FTestBuilder& Seat(AKRLocomotive* Locomotive, const TCHAR* Name = TEXT("Ada"))
	{
		FTestWorld& Client = OpenClient(*Server, FString(TEXT("?Name=")) + Name);
		FTestBuilder& Driver = Drivers.emplace_back(*this, *Server, Client, Locomotive->GetActorLocation() + FVector(0, 600, 0));
		EXPECT_TRUE(Locomotive->DriverEnter(Driver.ServerCharacter));
		EXPECT_TRUE(AdvanceUntil([&] { return Client.GetPlayer()->GetPawn() && Client.GetPlayer()->GetPawn()->IsA<AKRLocomotive>(); }, 5.0));
		return Driver;
	}

	/** Returns a client's copy of a train, which it knows by the train's name. */
	static AKRTrain* FindTrain(UWorld* World, const AKRTrain* Train)
	{
		for (TActorIterator<AKRTrain> It(World); It; ++It)
		{
			if (It->GetTrainName().EqualTo(Train->GetTrainName()))
			{
				return *It;
			}
		}
		return nullptr;
	}

	FTestWorld* Server = nullptr;
	AKRBuildableRailroadTrack* FirstTrack = nullptr;

private:
	std::deque<FTestBuilder> Drivers;
};
