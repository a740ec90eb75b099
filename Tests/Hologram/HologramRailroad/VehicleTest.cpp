/*
 * Checks where a railroad vehicle may stand: its direction, the length of track it needs, the end
 * of a train that it joins, and what the server does with rival or altered messages. Aim takes up
 * a recipe, turns it and points at the line, and returns the client's reasons; Send and Build then
 * bring the server in. Distances are those of the vehicle's middle. An engine is 1600 long and a
 * wagon 1400, so an engine and a wagon stand 1500 apart when coupled, and two wagons 1400. What a
 * test builds decides where its later aims snap, so the order of the steps matters.
 */
#include "FindActor.h"
#include "RailBuilders.h"
#include "Trains.h"
#include "SeedOf.h"

namespace
{
	constexpr const TCHAR* EngineRecipe = TEXT("Railroad/Recipe_Drover");
	constexpr const TCHAR* WagonRecipe = TEXT("Railroad/Recipe_Hopper");

	class RailroadVehicles : public FRailBuilders
	{
	public:
		/** Aims at a point at a distance along the line that runs east from the site, from the south of it. */
		static FString Aim(const FRemoteBuilder& Builder, const TCHAR* Recipe, double Distance, int32 NumScrolls = 0)
		{
			// Taking up the recipe comes first, as the scrolls have to turn the hologram that is
			// then aimed.
			Builder.Gun->Hold(Recipe);
			for (int32 Scroll = 0; Scroll < NumScrolls; ++Scroll)
			{
				Builder.GetHologram()->Scroll(1);
			}
			const FVector Target = Site + FVector(Distance, -100, 30);
			Builder.Gun->AimAt(Target, Target + FVector(0, -900, 300));
			return ReasonsOf(Builder.GetHologram());
		}
		double GetPlace() const { return Ada.GetHologram()->GetActorLocation().X - Site.X; }
		double GetFacing() const { return Ada.GetHologram()->GetActorForwardVector().X; }
	};
}

TEST_F(RailroadVehicles, FaceAcrossTheViewAndNeedTrackUnderTheirWholeLength)
{
	// The line begins with a track that runs west.
	LayTrack(Server, Site + FVector(3000, 0, 0), Site);
	// Both tracks start at 3000 and run away from each other. The facing must therefore not depend
	// on the direction of the track below.
	LayTrack(Server, Site + FVector(3000, 0, 0), Site + FVector(6000, 0, 0));
	Replicate();
	EXPECT_EQ(Aim(Ada, EngineRecipe, 1000), TEXT(""));
	const double Facing = GetFacing();
	EXPECT_NEAR(FMath::Abs(Facing), 1.0, 0.001);
	EXPECT_EQ(Aim(Ada, EngineRecipe, 5000), TEXT(""));
	EXPECT_NEAR(GetFacing(), Facing, 0.001);
	EXPECT_EQ(Aim(Ada, EngineRecipe, 5000, 1), TEXT(""));
	EXPECT_NEAR(GetFacing(), -Facing, 0.001);
	EXPECT_EQ(Aim(Ada, EngineRecipe, 2990), TEXT("")) << "It stands on two tracks.";

	// Half an engine is 800, so its middle has to stay between 800 and 5200 on this line of 6000.
	// Both distances miss that by 10.
	for (const double Distance : { 790.0, 5210.0 })
	{
		EXPECT_EQ(Aim(Ada, EngineRecipe, Distance), TEXT("NotEnoughSpaceOnTrack"));
		EXPECT_EQ(Ada.Send(), TEXT("NotEnoughSpaceOnTrack"));
	}
	EXPECT_EQ(Aim(Ada, EngineRecipe, 801), TEXT(""));
	EXPECT_EQ(Aim(Ada, EngineRecipe, 9000), TEXT("MustHaveRailRoadTrack NotEnoughSpaceOnTrack"));
	EXPECT_EQ(Ada.Send(), TEXT("MustHaveRailRoadTrack NotEnoughSpaceOnTrack"));
}

TEST_F(RailroadVehicles, JoinTheFreeEndOfATrainAcrossJoints)
{
	LayLine(Server, { Site, Site + FVector(3000, 0, 0), Site + FVector(6000, 0, 0), Site + FVector(9000, 0, 0) });
	Replicate();
	EXPECT_EQ(Aim(Ada, EngineRecipe, 5200), TEXT(""));
	const AKRRailroadVehicle* const Engine = Build<AKRRailroadVehicle>();

	// Beside a free vehicle the aim chooses the side. A taken coupler leaves only the other one.
	EXPECT_EQ(Aim(Ada, WagonRecipe, 5300), TEXT(""));
	// The engine stands at 5200. An aim just east of its middle puts the wagon at 5200 + 1500 =
	// 6700, and one just west of it at 5200 - 1500 = 3700. Once 3700 is built, the same western
	// aim gives 6700.
	EXPECT_NEAR(GetPlace(), 6700, 1);
	EXPECT_EQ(Aim(Ada, WagonRecipe, 5100), TEXT(""));
	EXPECT_NEAR(GetPlace(), 3700, 1);
	Build<AKRRailroadVehicle>();
	EXPECT_EQ(Aim(Ada, WagonRecipe, 5100), TEXT(""));
	EXPECT_NEAR(GetPlace(), 6700, 1);
	EXPECT_EQ(Aim(Ada, WagonRecipe, 3800), TEXT(""));
	// The wagon at 3700 is coupled to the engine on its east, so even an aim east of its middle
	// goes west, to 3700 - 1400 = 2300.
	EXPECT_NEAR(GetPlace(), 2300, 1);
	Build<AKRRailroadVehicle>();
	EXPECT_EQ(Engine->GetTrain()->GetConsist().Vehicles.Num(), 3);

	// The wagon in the middle has no free coupler, and is in the way.
	EXPECT_EQ(Aim(Ada, WagonRecipe, 3700), TEXT("EncroachingVehicle"));
	EXPECT_EQ(Ada.Send(), TEXT("EncroachingVehicle"));
	Ada.GetHologram()->LockHologramPosition(true);
	Ada.Gun->AimAt(Site);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("EncroachingVehicle"));
	Ada.GetHologram()->LockHologramPosition(false);

	// There is no track left for a fourth vehicle on this side.
	EXPECT_EQ(Aim(Ada, WagonRecipe, 2000), TEXT(""));
	Build<AKRRailroadVehicle>();
	// The last wagon stands at 2300 - 1400 = 900. One more would have its middle at -500, before
	// the start of the track.
	EXPECT_EQ(Aim(Ada, WagonRecipe, 800), TEXT("NotEnoughSpaceOnTrack"));
	EXPECT_EQ(Engine->GetTrain()->GetConsist().Vehicles.Num(), 4);
}

TEST_F(RailroadVehicles, FitIntoTheGapThatADismantledWagonLeaves)
{
	AKRTrain* const Train = PlaceTrain(LayTrack(Server, Site, Site + FVector(9000, 0, 0)), 7000.f, TEXT("DHH"));
	Replicate();
	IKRDismantleInterface::Execute_Dismantle(GetVehicle(Train, 1));
	Advance(3);
	// The engine is at 7000 and the last wagon at 4100, which leaves room for exactly one wagon at
	// 5500. Aims on either side of that must end there.
	for (const double Distance : { 5100.0, 5700.0 })
	{
		EXPECT_EQ(Aim(Ada, WagonRecipe, Distance), TEXT(""));
		EXPECT_EQ(Ada.Send(), TEXT(""));
		EXPECT_NEAR(GetPlace(), 5500, 1);
	}
}

TEST_F(RailroadVehicles, StandWhereTrainsOnTheNeighbouringTrackCanPass)
{
	LayTrack(Server, Site, Site + FVector(9000, 0, 0));
	// Each neighbouring track carries one engine, at a different distance, so that each aim below
	// meets just one of them. A gap of 450 is too narrow to pass, and 510 is enough.
	for (const auto& [Distance, Gap] : { std::pair(2000.f, 450.0), std::pair(7000.f, 510.0) })
	{
		PlaceTrain(LayTrack(Server, Site + FVector(0, Gap, 0), Site + FVector(9000, Gap, 0)), Distance, TEXT("D"));
	}
	Replicate();
	EXPECT_EQ(Aim(Ada, EngineRecipe, 2000), TEXT("EncroachingVehicle"));
	EXPECT_EQ(Ada.Send(), TEXT("EncroachingVehicle"));
	EXPECT_EQ(Aim(Ada, EngineRecipe, 7000), TEXT(""));
}

TEST_F(RailroadVehicles, LeaveAWreckItsPlaceOnTheTrackButNotTheGroundBesideIt)
{
	AKRTrain* const Train = PlaceTrain(LayTrack(Server, Site, Site + FVector(9000, 0, 0)), 2000.f, TEXT("D"));
	Advance(0.1);
	Train->NetMulticast_OnDerail(0.f);
	const auto Throw = [&](const FVector& Offset)
	{
		Train->GetFirstVehicle()->SetActorLocation(Site + Offset, false, nullptr, ETeleportType::TeleportPhysics);
		Advance(3);
	};
	Throw(FVector(2000, 6000, 0));
	// The wreck now lies 6000 away from the track, but the place at 2000 where it left the rails
	// still counts as taken.
	EXPECT_EQ(Aim(Ada, EngineRecipe, 2000), TEXT("EncroachingVehicle"));
	EXPECT_EQ(Ada.Send(), TEXT("EncroachingVehicle"));
	Throw(FVector(6000, 450, 0));
	// On a neighbouring track a vehicle 450 aside would be in the way, but a wreck on the ground
	// is not.
	EXPECT_EQ(Aim(Ada, EngineRecipe, 6000), TEXT(""));
	EXPECT_EQ(Ada.Send(), TEXT(""));
}

TEST_F(RailroadVehicles, StandAtTheOriginAlsoWhileTheClientDoesNotKnowWhereATrainIs)
{
	LayTrack(Server, FVector(-2000, 0, 0), FVector(2000, 0, 0));
	PlaceTrain(LayTrack(Server, Site, Site + FVector(9000, 0, 0)), 2000.f, TEXT("D"));
	Replicate();
	// Changes the client's copy alone. A position without a track must not be read as the origin
	// of the world, which is where the engine is aimed.
	FindActor<AKRRailroadVehicle>(Ada.GetWorld())->SetTrackPosition(FRailroadTrackPosition::InvalidTrackPosition);
	Ada.Gun->Hold(EngineRecipe);
	Ada.Gun->AimAt(FVector(0, -100, 30), FVector(0, -1000, 330));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT(""));
}

TEST_F(RailroadVehicles, OnlyOneOfTwoPlayersBuildsAWagonAtTheSamePlace)
{
	const FRemoteBuilder Bo = AddBuilder(TEXT("?Name=Bo"));
	const AKRTrain* const Train = PlaceTrain(LayTrack(Server, Site, Site + FVector(9000, 0, 0)), 6000.f, TEXT("D"));
	LayTrack(Server, Site + FVector(0, 9000, 0), Site + FVector(9000, 9000, 0));
	Replicate();
	// The first distance couples to the engine at 6000, the second stands free. Both messages are
	// made before either is sent, so that neither client knows of the other's wagon.
	for (const double Distance : { 5900.0, 2000.0 })
	{
		EXPECT_EQ(Aim(Ada, WagonRecipe, Distance), TEXT(""));
		EXPECT_EQ(Aim(Bo, WagonRecipe, Distance), TEXT(""));
		const FConstructHologramMessage First = Ada.Gun->MakeMessage();
		const FConstructHologramMessage Second = Bo.Gun->MakeMessage();
		EXPECT_TRUE(Ada.Request<AKRRailroadVehicle>(First));
		EXPECT_FALSE(Bo.Request<AKRRailroadVehicle>(Second));
		EXPECT_TRUE(ReasonsOf(Bo.OnServer->GetHologram()).Contains(TEXT("EncroachingVehicle")));
		Ada.Restock();
		Replicate();
	}
	// The wagon built at 2000 forms a train of its own, so this one has gained a single wagon.
	EXPECT_EQ(Train->GetConsist().Vehicles.Num(), 2);
}

TEST_F(RailroadVehicles, AForgedMessageNeitherLeavesTheTrackNorCouplesFromFarAway)
{
	AKRBuildableRailroadTrack* const Track = LayTrack(Server, Site, Site + FVector(9000, 0, 0));
	AKRTrain* const Train = PlaceTrain(Track, 8000.f, TEXT("D"));
	Replicate();
	const auto* const TrackOnClient = FindBuildingAt<AKRBuildableRailroadTrack>(Ada.GetWorld(), Site);
	const auto Forge = [&](const FRailroadTrackPosition& Position)
	{
		Aim(Ada, WagonRecipe, 2000);
		SetValue(Ada.GetHologram(), TEXT("mTrackPosition"), Position);
		return Ada.Send();
	};
	auto* const Mutable = const_cast<AKRBuildableRailroadTrack*>(TrackOnClient);
	// A changed but valid position is accepted, which shows that the refusals below come from the
	// values and not from the change.
	EXPECT_EQ(Forge(FRailroadTrackPosition(Mutable, 2000.f, -1.f)), TEXT(""));
	// Before the start, behind the end at 9000, with a direction that is neither 1 nor -1, and
	// without any track.
	for (const FRailroadTrackPosition& Position : { FRailroadTrackPosition(Mutable, -1.f, 1.f), FRailroadTrackPosition(Mutable, 9001.f, 1.f),
			 FRailroadTrackPosition(Mutable, 2000.f, 0.5f), FRailroadTrackPosition() })
	{
		EXPECT_TRUE(Forge(Position).Contains(TEXT("MustHaveRailRoadTrack")));
	}

	Aim(Ada, WagonRecipe, 2000);
	AKRRailroadVehicle* const Seen = FindActor<AKRRailroadVehicle>(Ada.GetWorld());
	ASSERT_TRUE(Seen);
	SetValue<TObjectPtr<AKRRailroadVehicle>>(Ada.GetHologram(), TEXT("mSnappedVehicle"), Seen);
	SetValue(Ada.GetHologram(), TEXT("mTrackPosition"), FRailroadTrackPosition(Mutable, 7900.f, 1.f));
	EXPECT_EQ(Ada.Send(), TEXT("EncroachingVehicle")) << "It would stand in the vehicle that it names as its neighbour.";

	// The hologram still names the engine at 8000 as its neighbour. The wagon may be built, but it
	// must not couple over that distance.
	SetValue(Ada.GetHologram(), TEXT("mTrackPosition"), FRailroadTrackPosition(Mutable, 2000.f, 1.f));
	Build<AKRRailroadVehicle>();
	EXPECT_EQ(Train->GetConsist().Vehicles.Num(), 1);
}

TEST_F(RailroadVehicles, StandApartOrCoupledAfterRandomPlacements)
{
	constexpr double CouplerLength = 60.0;
	FRandomStream Random(SeedOf(3));
	LayLine(Server, { Site - FVector(6000, 0, 0), Site - FVector(3000, 0, 0), Site + FVector(1000, 0, 0) });
	// This track runs west, so the line has a joint where two tracks end and one where two begin.
	LayTrack(Server, Site + FVector(6000, 0, 0), Site + FVector(1000, 0, 0));
	LayTrack(Server, Site + FVector(6000, 0, 0), Site + FVector(12000, 0, 0));
	Replicate();
	int32 NumBuilt = 0;
	for (int32 Step = 0; Step < 100 && !HasFailure(); ++Step)
	{
		SCOPED_TRACE(Step);
		const TArray<AKRRailroadVehicle*> Before = FindStanding<AKRRailroadVehicle>(Server);
		if (Before.Num() > 6 && Random.RandRange(0, 2) == 0)
		{
			IKRDismantleInterface::Execute_Dismantle(Before[Random.RandRange(0, Before.Num() - 1)]);
			Advance(1);
			continue;
		}
		Ada.Restock();
		const TCHAR* const Recipe = Random.RandRange(0, 2) ? WagonRecipe : EngineRecipe;
		const bool bAccepted = Aim(Ada, Recipe, Random.FRandRange(-6000.0, 12000.0), Random.RandRange(0, 1)).IsEmpty();
		EXPECT_EQ(Ada.Send().IsEmpty(), bAccepted);
		if (!bAccepted)
		{
			continue;
		}
		const AKRRailroadVehicle* const New = Build<AKRRailroadVehicle>();
		++NumBuilt;
		for (const AKRRailroadVehicle* const Other : Before)
		{
			// The space between the two ends: an engine and a wagon 1500 apart give 1500 - (1600 +
			// 1400) / 2 = 0, and an overlap is negative. Uncoupled neighbours may overlap by less
			// than a coupler, while coupled ones have to meet within 1 and share a train.
			const double Gap = FVector::Dist(New->GetActorLocation(), Other->GetActorLocation()) - (New->GetLength() + Other->GetLength()) * 0.5;
			const bool bCoupled = New->GetCoupledVehicleAt(ERailroadVehicleCoupler::RVC_FRONT) == Other
				|| New->GetCoupledVehicleAt(ERailroadVehicleCoupler::RVC_BACK) == Other;
			EXPECT_GT(Gap, -CouplerLength);
			EXPECT_TRUE(!bCoupled || (FMath::Abs(Gap) < 1 && New->GetTrain() == Other->GetTrain())) << Gap;
		}
	}
	EXPECT_GT(NumBuilt, 10);
}
