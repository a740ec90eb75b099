#include "Player/KRPlayerState.h"
#include "RailBuilders.h"
#include "Rounds.h"
#include "Stations.h"

namespace
{
	/** Rings of tracks with two stations, which a player builds as her gun accepts them. However a ring looks, each train calls at both stations in turn. */
	class Rings : public FRailBuilders
	{
	public:
		struct FJourney
		{
			AKRTrain* Train;
			int32 NextStop = 0;
			int32 NumCalls = 0;
		};

		Rings()
		{
			Unlock({ TEXT("Railroad/Recipe_Halt") });
			CastChecked<AKRCharacterPlayer>(Ada.OnServer->GetOwner())->GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
		}

		/** Builds a track that goes on from the last one. Returns why the gun refuses it, if it does. */
		FString GoOn(double Ahead, double Right, double Up)
		{
			const FVector Target = End + Heading * Ahead + FVector(-Heading.Y, Heading.X, 0) * Right + FVector(0, 0, Up);
			AKRBuildable* const Slab = Target.Z > 1.0 ? Put(TEXT("Architecture/Build_SolidSlab"), Target - FVector(0, 0, 50)) : nullptr;
			Replicate();
			AimTrack(Ada, End, Target);
			if (!Ada.Click())
			{
				Slab ? IKRDismantleInterface::Execute_Dismantle(Slab) : void();
				return ReasonsOf(Ada.GetHologram());
			}
			EXPECT_TRUE(Build<AKRBuildableRailroadTrack>()->GetConnection(0)->IsConnected());
			Joints.Emplace(End, Heading);
			End = Target;
			return FString();
		}

		/** Builds two ramps, as steep as the gun accepts them or less, and a bridge between them. */
		void BuildHill(double RampLength, double BridgeLength)
		{
			double Height = RampLength * Random.FRandRange(0.15, 0.5);
			while (!GoOn(RampLength, 0, Height).IsEmpty())
			{
				Height *= 0.95;
			}
			EXPECT_EQ(GoOn(BridgeLength, 0, 0), TEXT(""));
			EXPECT_EQ(GoOn(RampLength, 0, -Height), TEXT(""));
		}

		void BuildStation()
		{
			const FVector Middle = End + Heading * 800;
			Ada.Gun->Hold(TEXT("Railroad/Recipe_Halt"))->SetScrollRotateValue(FMath::RoundToInt32(Heading.Rotation().Yaw));
			Ada.Gun->AimAt(Middle);
			Stations.Add(Build<AKRBuildableRailroadStation>());
			End += Heading * 1600;
		}

		void BuildTurn(double Radius)
		{
			for (int32 Quarter = 0; Quarter < 2; ++Quarter)
			{
				EXPECT_EQ(GoOn(Radius, Radius, 0), TEXT(""));
				Heading = FVector(-Heading.Y, Heading.X, 0);
			}
		}

		void BuildRing()
		{
			const double Radius = Random.FRandRange(3150.0, 6000.0);
			const double RampLength = Random.FRandRange(1250.0, 3000.0);
			const double BridgeLength = Random.FRandRange(1250.0, 5000.0);
			const double LevelLength = Random.FRandRange(1250.0, 9000.0);
			End = Site;
			Heading = FVector::ForwardVector;
			BuildStation();
			BuildHill(RampLength, BridgeLength);
			BuildTurn(Radius);
			BuildStation();
			BuildHill(RampLength, BridgeLength);
			EXPECT_EQ(GoOn(LevelLength, 0, 0), TEXT(""));
			BuildTurn(Radius);
			EXPECT_EQ(GoOn(LevelLength, 0, 0), TEXT(""));
			PowerTracks(Stations[0]->GetRailroadTrack());
		}

		/** Places a lamp at each joint on the ground, for trains that run round the ring as its stations face. */
		void BuildLamps()
		{
			Ada.Gun->Hold(TEXT("Railroad/Recipe_GuardLamp"));
			for (const auto& [Joint, Forward] : Joints)
			{
				if (Joint.Z < 1.0)
				{
					Ada.Gun->AimAt(Joint - Forward * 100);
					EXPECT_GT(Ada.GetHologram()->GetActorForwardVector() | Forward, 0.9);
					Build<AKRBuildableRailroadSignal>();
				}
			}
		}

		/** Places an engine anywhere in a station, with a time table that begins there. */
		void BuildTrain(int32 Station)
		{
			const FVector Forward = Stations[Station]->GetActorForwardVector();
			const FVector Left(Forward.Y, -Forward.X, 0);
			const FVector Target = Stations[Station]->GetActorLocation() + Forward * Random.FRandRange(-300.0, 700.0) + FVector(0, 0, 30);
			Ada.Gun->Hold(TEXT("Railroad/Recipe_Drover"));
			Ada.Gun->AimAt(Target, Target + Left * 900 + FVector(0, 0, 300));
			if ((Ada.GetHologram()->GetActorForwardVector() | Forward) < 0)
			{
				Ada.GetHologram()->Scroll(1);
				Ada.Gun->AimAt(Target, Target + Left * 900 + FVector(0, 0, 300));
			}
			AKRTrain* const Train = Build<AKRRailroadVehicle>()->GetTrain();
			Schedule(Train, { Stations[Station], Stations[1 - Station] });
			Journeys.Add({ Train });
		}

		/** Lets the trains run until each has called at two stations. Returns false if one does not get on. */
		bool AllCall()
		{
			for (FJourney& Journey : Journeys)
			{
				Journey.NumCalls = 0;
			}
			return AdvanceUntil(
				[this]
				{
					bool bAllHaveCalled = true;
					for (FJourney& Journey : Journeys)
					{
						const int32 NextStop = Journey.Train->GetTimeTable()->GetCurrentStop();
						Journey.NumCalls += NextStop != Journey.NextStop;
						Journey.NextStop = NextStop;
						bAllHaveCalled &= Journey.NumCalls >= 2;
					}
					return bAllHaveCalled;
				},
				300.0);
		}

		/** Takes a track out of the ring for a moment, and builds it again. */
		void ReplaceTrack()
		{
			// A train that reaches over an end would be in the way of her aim.
			const auto IsNearTrain = [this](const UKRRailroadTrackConnectionComponent* TrackEnd)
			{
				return Journeys.ContainsByPredicate([TrackEnd](const FJourney& Journey)
					{ return FVector::Dist(TrackEnd->GetComponentLocation(), Journey.Train->GetFirstVehicle()->GetActorLocation()) < 1100; });
			};
			TArray<AKRBuildableRailroadTrack*> Tracks = FindStanding<AKRBuildableRailroadTrack>(Server);
			Tracks.RemoveAll(
				[&](const AKRBuildableRailroadTrack* Track)
				{
					return Track->IsOwnedByPlatform() || Track->HasStandingVehicles() || IsNearTrain(Track->GetConnection(0))
						|| IsNearTrain(Track->GetConnection(1));
				});
			AKRBuildableRailroadTrack* const Track = Tracks[Random.RandHelper(Tracks.Num())];
			const FVector From = Track->GetConnection(0)->GetComponentLocation();
			const FVector To = Track->GetConnection(1)->GetComponentLocation();
			IKRDismantleInterface::Execute_Dismantle(Track);
			Advance(Random.FRandRange(0.1, 5.0));
			// A train may wait at the gap, with its head above the end of the track.
			const FVector Ahead = (To - From).GetSafeNormal() * 200.0;
			BuildTrack(From + Ahead, To - Ahead);
		}

		void Clear()
		{
			Joints.Reset();
			Stations.Reset();
			Journeys.Reset();
			for (AKRRailroadVehicle* const Vehicle : FindStanding<AKRRailroadVehicle>(Server))
			{
				IKRDismantleInterface::Execute_Dismantle(Vehicle);
			}
			for (AKRBuildable* const Building : FindStanding<AKRBuildable>(Server))
			{
				IKRDismantleInterface::Execute_Dismantle(Building);
			}
			Advance(2);
		}

		FRandomStream Random;
		/** Where the next track begins. */
		FVector End, Heading;
		/** The places where the tracks begin that are no station's, and the directions in which trains pass them. */
		TArray<TPair<FVector, FVector>> Joints;
		TArray<AKRBuildableRailroadStation*> Stations;
		TArray<FJourney> Journeys;
	};
}

TEST_F(Rings, CarryTrainsToTheirStationsAgainAndAgain)
{
	const FRounds Rounds(2);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "Round " << Round);
		SetDate(FDateTime(2025, 6, 2, 12)); // Otherwise, two hundred rounds would run into the restart at midnight.
		Random.Initialize(SeedOf(Round));
		BuildRing();
		ASSERT_FALSE(HasFailure());
		if (Round % 2)
		{
			BuildLamps();
			BuildTrain(1);
		}
		BuildTrain(0);
		EXPECT_TRUE(AllCall());
		ReplaceTrack();
		EXPECT_TRUE(AllCall());
		Clear();
	}
}
