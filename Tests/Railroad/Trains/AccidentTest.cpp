#include "Buildables/KRDismantleInterface.h"
#include "Components/SkeletalMeshComponent.h"
#include "EngineUtils.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "TrainFixture.h"
#include "Views.h"

namespace
{
	class Accidents : public FTrainFixture
	{
	protected:
		static void SetUpTestSuite() { FPackageName::RegisterMountPoint(TEXT("/TrainTests/"), FPaths::ProjectDir() + TEXT("Tests/Railroad/Trains/Content/")); }

		/** Lets trains roll with the velocities that they have when they meet. */
		void Meet(AKRTrain* First, double FirstKmh, AKRTrain* Second, double SecondKmh)
		{
			for (int32 Frame = 0; Frame < 300; ++Frame)
			{
				First->GetSimulationData().Velocity = FirstKmh * Kmh;
				Second->GetSimulationData().Velocity = SecondKmh * Kmh;
				Tick();
				if (GetVelocity(First) == 0.f && GetVelocity(Second) == 0.f)
				{
					return;
				}
			}
			ADD_FAILURE() << "the trains never meet";
		}
	};
}

TEST_F(Accidents, TrainsThatCollideStopOrDerailByTheirClosingSpeed)
{
	using enum ETrainStatus;
	// The first train stands in the west. Both drawings begin in the east, so positive velocities lead there.
	const struct
	{
		const TCHAR* West;
		double WestKmh;
		const TCHAR* East;
		double EastKmh;
		ETrainStatus Outcome;
	} Cases[] = {
		{ TEXT("DH"), 25, TEXT("HD"), 0, TS_Parked },
		{ TEXT("DH"), 35, TEXT("HD"), 0, TS_Derailed },
		{ TEXT("Dh"), 60, TEXT("Hd"), 40, TS_Parked },
		{ TEXT("DH"), 80, TEXT("HD"), 40, TS_Derailed },
		{ TEXT("Hd"), 0, TEXT("Dh"), -25, TS_Parked },
		{ TEXT("HD"), 20, TEXT("DH"), -20, TS_Derailed },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		OpenServer();
		LayFlatLine();
		AKRTrain* const West = PlaceTrain(At(10000), Case.West);
		AKRTrain* const East = PlaceTrain(At(14600), Case.East);
		Advance(0.2);
		Meet(West, Case.WestKmh, East, Case.EastKmh);
		EXPECT_EQ(West->GetTrainStatus(), Case.Outcome);
		EXPECT_EQ(East->GetTrainStatus(), Case.Outcome);
		if (Case.Outcome == TS_Parked)
		{
			const AKRRailroadVehicle* const Front = West->GetFirstVehicle();
			const AKRRailroadVehicle* const Back = East->GetLastVehicle();
			const double Gap = Back->GetActorLocation().X - Front->GetActorLocation().X - (Front->GetLength() + Back->GetLength()) / 2;
			EXPECT_NEAR(Gap, 0.0, 10.0);
			Advance(1.0);
			EXPECT_EQ(GetVelocity(West), 0.f);
		}
		CloseWorld(*Server);
	}
}

TEST_F(Accidents, AWreckLiesBesideTheTrackUntilAPlayerPutsItBack)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(15000), TEXT("DH"));
	Train->SetTrainName(FText::FromString(TEXT("Marsh Runner")));
	PlaceTrain(At(20000), TEXT("H"));
	Advance(0.5);
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	const AKRTrain* const Seen = FindTrain(Ada.World, Train);
	Meet(Train, 100, Trains()[1], 0);
	FVector OnTrack, Direction;
	GetVehicle(Train, 0)->GetTrackPosition().GetWorldLocationAndDirection(OnTrack, Direction);
	Advance(8.0);
	for (int32 Index = 0; Index < 2; ++Index)
	{
		AKRRailroadVehicle* const Wreck = GetVehicle(Train, Index);
		for (AKRRailroadVehicle* const Copy : { Wreck, GetVehicle(Seen, Index) })
		{
			EXPECT_TRUE(Copy->IsDerailed());
			EXPECT_FALSE(Copy->GetMesh()->RigidBodyIsAwake());
			EXPECT_GT(FVector::Dist(Copy->GetActorLocation(), OnTrack), 500.0);
			EXPECT_NEAR(Copy->GetActorLocation().Z, -40.0, 5.0) << "the chassis lies on the rails, as the wheelsets do not collide";
		}
		TArray<TSubclassOf<UKRConstructDisqualifier>> Reasons;
		IKRDismantleInterface::Execute_GetDismantleDisqualifiers(Wreck, Reasons, {});
		EXPECT_TRUE(Reasons.Contains(UKRDDRailwayVehicleDerailed::StaticClass()));
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Wreck));
	}
	Ada.Keys.Press(EKeys::W);
	Advance(1.0);
	EXPECT_EQ(Train->GetSimulationData().TractiveForce, 0.f);
	Ada.Keys.Release(EKeys::W);
	Ada.Keys.Tap(EKeys::E);
	Advance(1.0);

	const FVector Beside = GetVehicle(Seen, 1)->GetActorLocation() + FVector(0, 350, 0);
	Place(Ada.ServerCharacter, Beside);
	Place(Ada.Character, Beside);
	Ada.Character->UnequipBuildGun();
	Ada.LookAt(GetVehicle(Seen, 1)->GetActorLocation() + FVector(0, 0, 250));
	Ada.Keys.Tap(EKeys::E);
	Advance(4.0);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Parked);
	for (const AKRTrain* const Copy : { const_cast<const AKRTrain*>(Train), Seen })
	{
		EXPECT_LT(FVector::Dist(GetVehicle(Copy, 0)->GetActorLocation(), OnTrack), 5.0);
		EXPECT_LT(FVector::Dist(GetVehicle(Copy, 1)->GetActorLocation(), OnTrack - FVector(1500, 0, 0)), 15.0);
		EXPECT_FALSE(GetVehicle(Copy, 1)->IsDerailed());
	}
	EXPECT_TRUE(IKRDismantleInterface::Execute_CanDismantle(GetVehicle(Train, 1)));
}

TEST_F(Accidents, AWreckLiesWhereItIsAlsoForPlayersWhoseLinesWereSilent)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* const Train = PlaceTrain(At(5000), TEXT("DH"));
	AKRTrain* const Other = PlaceTrain(At(15000), TEXT("H"));
	Advance(0.5);
	FTestWorld& Watcher = OpenClient(*Server, TEXT("?Name=Bob"));
	FWalkerFixture::Place(CastChecked<ACharacter>((*Server)->GetFirstPlayerController()->GetPawn()), Origin + FVector(0, 3000, 100));
	FTestBuilder& Ada = Seat(GetLocomotive(Train));
	Advance(1.0);
	Train->GetSimulationData().Velocity = 50 * Kmh;
	Advance(0.2);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Meet(Train, 50, Other, 0);
	Advance(3.0);
	NetSockets::SetLocalConditions(FNetLineConditions());
	Advance(8.0);
	Ada.Keys.Tap(EKeys::E);
	Advance(2.0);
	for (const AKRRailroadVehicle* const Wreck : TActorRange<AKRRailroadVehicle>(Server->Get()))
	{
		for (const FTestWorld* const Client : { &Watcher, &Ada.World })
		{
			const AKRRailroadVehicle* const Copy = CastChecked<AKRRailroadVehicle>(FindOnClient(*Client, Wreck));
			EXPECT_TRUE(Copy->IsDerailed());
			EXPECT_LT(FVector::Dist(Copy->GetActorLocation(), Wreck->GetActorLocation()), 5.0);
		}
	}
}

TEST_F(Accidents, AWreckSurvivesARestartAndTheLossOfAVehicle)
{
	OpenServer();
	LayFlatLine();
	AKRTrain* Train = PlaceTrain(At(15000), TEXT("DHD"));
	Advance(0.5);
	const FVector OnTrack = GetVehicle(Train, 0)->GetActorLocation();
	Train->NetMulticast_OnDerail(2000.f);
	Advance(8.0);
	const FVector Beside = GetVehicle(Train, 0)->GetActorLocation();
	EXPECT_GT(FVector::Dist(Beside, OnTrack), 300.0);

	RestartServer();
	Train = Trains()[0];
	Advance(2.0);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_Derailed);
	EXPECT_LT(FVector::Dist(GetVehicle(Train, 0)->GetActorLocation(), Beside), 20.0);
	GetVehicle(Train, 1)->Destroy();
	ASSERT_EQ(Trains().Num(), 2);
	for (AKRTrain* const Rest : Trains())
	{
		EXPECT_EQ(Rest->GetTrainStatus(), ETrainStatus::TS_Derailed);
		Rest->Rerail();
	}
	Advance(1.0);
	EXPECT_LT(FVector::Dist(GetVehicle(Trains()[0], 0)->GetActorLocation(), OnTrack), 5.0);
	EXPECT_LT(FVector::Dist(GetVehicle(Trains()[1], 0)->GetActorLocation(), OnTrack - FVector(3000, 0, 0)), 5.0);
}

TEST_F(Accidents, TrainsWaitForTheWorldAroundThemBeforeTheyDerail)
{
	const auto Collide = [this]
	{
		Server = &OpenWorld(TEXT("/TrainTests/FarLine"));
		FirstTrack = LayLine(*Server, { FVector::ZeroVector, FVector(5000, 0, 0), FVector(10000, 0, 0) })[0];
		AKRTrain* const Train = PlaceTrain(At(3000), TEXT("DH"));
		AKRTrain* const Other = PlaceTrain(At(7000), TEXT("HH"));
		Tick();
		Meet(Train, 50, Other, 0);
		Advance(2.0);
		for (const AKRTrain* const Each : { Train, Other })
		{
			EXPECT_EQ(Each->GetTrainStatus(), ETrainStatus::TS_Derailed);
			EXPECT_FALSE(Each->IsDerailed());
		}
		return std::pair(Train, Other);
	};
	{
		const auto [Train, Other] = Collide();
		FTestWorld& Client = OpenClient(*Server);
		EXPECT_TRUE(AdvanceUntil([&] { return Train->IsDerailed() && Other->IsDerailed(); }, 10.0));
		CloseWorld(Client);
		CloseWorld(*Server);
	}

	// Nobody is frozen for ever when the other vehicle of the collision is gone.
	const auto [Train, Other] = Collide();
	Other->GetLastVehicle()->Destroy();
	Tick();
	for (const AKRTrain* const Each : Trains())
	{
		EXPECT_EQ(Each->GetTrainStatus(), ETrainStatus::TS_Parked);
	}
}
