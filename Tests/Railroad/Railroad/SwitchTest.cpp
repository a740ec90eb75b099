/*
 * Lets branches fan out from the end of a track at the origin and checks what the joint, its
 * levers and its tracks do when they are switched, dismantled, saved or watched by a client. The
 * far end of the selected branch tells by its Y which way the switch leads. New branches are
 * sorted one tick later, so a test ticks before it relies on their order. Clients and restarted
 * worlds have objects of their own, which are found by location.
 */
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/PlayerController.h"
#include "Railroad/KRRailroadDisqualifiers.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SetValue.h"
#include "TimerManager.h"
#include "Trains.h"

namespace
{
	struct FTrackSwitches : FBuildingFixture
	{
		/** Lays a track along X to the origin, and branches from there to these points. The first one is laid first. */
		UKRRailroadTrackConnectionComponent* LaySwitch(const TArray<FVector>& Ends)
		{
			// Connection 1 is the end at the origin, so the switch belongs to this track and goes
			// with it.
			UKRRailroadTrackConnectionComponent* const Switch = LayTrack(*World, { -5000, 0, 0 }, FVector::ZeroVector)->GetConnection(1);
			for (const FVector& End : Ends)
			{
				// The curves leave along X, opposite to the first track, so they join it; the end
				// point itself serves as the direction there.
				LayCurve(*World, FVector::ZeroVector, { 1, 0, 0 }, End, End);
			}
			return Switch;
		}

		/** Returns the side to which the selected branch leads: negative for the left. */
		static double GetSelectedSide(const UKRRailroadTrackConnectionComponent* Switch) { return Switch->GetNext()->GetComponentLocation().Y; }

		FTestWorld* World = &Open();
	};

	TEST_F(FTrackSwitches, BranchesAreSortedFromLeftToRightOneTickAfterAJoin)
	{
		UKRRailroadTrackConnectionComponent* const Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 }, { 5000, -2000, 0 } });
		// Before the sorting, index 1 is the second one laid, with Y 2000. Sorted by Y the order
		// is -2000, 0, 2000, and index 1 leads straight on.
		Switch->SetSwitchPosition(1);
		EXPECT_EQ(GetSelectedSide(Switch), 2000);
		Tick();
		EXPECT_EQ(Switch->GetSwitchPosition(), 1) << "The position keeps its index, and so another branch is selected.";
		// Wishes out of range go to the nearest end: -3 becomes 0 and 5 becomes 2.
		for (const auto& [Wanted, Position, Side] : { std::tuple(0, 0, -2000.0), { -3, 0, -2000.0 }, { 5, 2, 2000.0 }, { 1, 1, 0.0 } })
		{
			Switch->SetSwitchPosition(Wanted);
			EXPECT_EQ(Switch->GetSwitchPosition(), Position);
			EXPECT_EQ(GetSelectedSide(Switch), Side);
		}

		UKRRailroadTrackConnectionComponent* const Branch = Switch->GetConnection(2);
		// The branch sees one track ahead, but the end it meets has several, so it trails the
		// switch.
		EXPECT_TRUE(Branch->IsTrailingSwitch());
		EXPECT_FALSE(Branch->IsFacingSwitch());
		Switch->SetSwitchPosition(2);
		// The selected last branch goes, and the position falls back from 2 to the last index
		// left.
		Branch->GetTrack()->Destroy();
		EXPECT_EQ(Switch->GetNumConnections(), 2);
		EXPECT_EQ(Switch->GetSwitchPosition(), 1);
		// The same call twice removes two branches: after the first, the next branch has moved up
		// to index 0.
		Switch->GetConnection(0)->GetTrack()->Destroy();
		Switch->GetConnection(0)->GetTrack()->Destroy();
		EXPECT_EQ(Switch->GetSwitchPosition(), INDEX_NONE);
		EXPECT_FALSE(Switch->GetNext());
	}

	TEST_F(FTrackSwitches, AClientThatWatchesTheLayingSeesTheSortedBranches)
	{
		FTestWorld& Client = OpenClient(*World, TEXT("?Name=Ada"));
		Advance(1);
		UKRRailroadTrackConnectionComponent* const Switch = LayTrack(*World, { -5000, 0, 0 }, FVector::ZeroVector)->GetConnection(1);
		// From right to left, so each new branch is appended last but has to be sorted to the
		// front.
		for (const double Side : { 2000.0, 0.0, -2000.0 })
		{
			// Within a frame, as a player's request does it: the branch is sent before it is sorted.
			World->Get()->GetTimerManager().SetTimerForNextTick(
				[this, Side] { LayCurve(*World, FVector::ZeroVector, { 1, 0, 0 }, { 5000, Side, 0 }, { 1, 0, 0 }); });
			Advance(2);
			const auto* const RemoteTrack = FindBuildingAt<AKRBuildableRailroadTrack>(Client, { -5000, 0, 0 });
			ASSERT_TRUE(RemoteTrack);
			const UKRRailroadTrackConnectionComponent* const Remote = RemoteTrack->GetConnection(1);
			ASSERT_EQ(Remote->GetNumConnections(), Switch->GetNumConnections());
			for (int32 Index = 0; Index < Switch->GetNumConnections(); ++Index)
			{
				ASSERT_TRUE(Remote->GetConnection(Index));
				// The two worlds have different objects, so the far ends are compared by place.
				EXPECT_EQ(
					Remote->GetConnection(Index)->GetOpposite()->GetComponentLocation(), Switch->GetConnection(Index)->GetOpposite()->GetComponentLocation());
			}
		}
	}

	TEST_F(FTrackSwitches, AnEndIsJoinedNeitherToItselfNorAcrossADesignerNorTwice)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		UKRRailroadTrackConnectionComponent* const End = Line[1]->GetConnection(1);
		FLogLines Lines(TEXT("LogGame"));
		End->AddConnection(End);
		End->AddConnection(nullptr);
		EXPECT_TRUE(Lines.Contains(TEXT("to itself!")));
		AKRBuildableRailroadTrack* const Drafted = LayTrack(*World, { 0, 9000, 0 }, { 3000, 9000, 0 });
		SetValue<TObjectPtr<AKRBuildableBlueprintDesigner>>(
			Drafted, TEXT("mBlueprintDesigner"), SpawnBuilding<AKRBuildableBlueprintDesigner>(*World, TEXT("/Tests/Hologram/Build_DraftingFloor")));
		End->AddConnection(Drafted->GetConnection(0));
		EXPECT_TRUE(Lines.Contains(TEXT("mismatched blueprint designers")));
		EXPECT_FALSE(End->IsConnected());

		// Joining twice leaves one entry.
		Line[0]->GetConnection(1)->AddConnection(Line[1]->GetConnection(0));
		EXPECT_EQ(Line[0]->GetConnection(1)->GetNumConnections(), 1);
		EXPECT_EQ(Line[1]->GetConnection(0)->GetNumConnections(), 1);
	}

	TEST_F(FTrackSwitches, WritingABlueprintCutsOnlyJointsThatOneSideDoesNotKnow)
	{
		UKRRailroadTrackConnectionComponent* const Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 } });
		const TArray<UKRRailroadTrackConnectionComponent*> Branches = Switch->GetConnections();
		for (const UKRRailroadTrackConnectionComponent* const End : { Branches[0], Branches[1], Switch })
		{
			// Each side knows the other here, so writing any of the three tracks leaves the joints
			// alone.
			End->GetTrack()->PreSerializedToBlueprint();
			EXPECT_EQ(Switch->GetConnections(), Branches);
		}
		// Now only the switch knows of this joint. Writing its track drops the entry and keeps
		// that of the other branch.
		SetValue<TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>>>(Branches[0], TEXT("mConnectedComponents"), {});
		Switch->GetTrack()->PreSerializedToBlueprint();
		EXPECT_EQ(Switch->GetConnections(), TArray<UKRRailroadTrackConnectionComponent*>({ Branches[1] }));
	}

	TEST_F(FTrackSwitches, ALeverThrowsTheSwitchForAPlayerAndShowsItToEverybody)
	{
		UKRRailroadTrackConnectionComponent* Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 }, { 5000, -2000, 0 } });
		AKRBuildableRailroadSwitchControl* const Lever = PlaceLever(Switch);
		Tick();
		FTestWorld& Client = OpenClient(*World, TEXT("?Name=Ada"));
		Advance(1);
		auto* const Remote = FindBuildingAt<AKRBuildableRailroadSwitchControl>(Client, Lever->GetActorLocation());
		auto* const Ada = Cast<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
		ASSERT_TRUE(Remote && Ada);
		UKRRailroadTrackConnectionComponent* const RemoteSwitch = Remote->GetControlledConnection();
		ASSERT_TRUE(RemoteSwitch);
		EXPECT_TRUE(IKRUseableInterface::Execute_IsUseable(Remote));
		EXPECT_TRUE(IKRUseableInterface::Execute_GetLookAtDecription(Remote, Ada, FUseState()).ToString().Contains(TEXT("switch")));

		// Each round checks what the last use has done and then pulls again; from 2 it wraps round
		// to 0. The states belong to three branches: 200 for the left, 100 for the middle, 300 for
		// the right.
		for (const auto& [Position, State] : { std::pair(0, 200), { 1, 100 }, { 2, 300 }, { 0, 200 } })
		{
			EXPECT_EQ(Switch->GetSwitchPosition(), Position);
			EXPECT_EQ(RemoteSwitch->GetSwitchPosition(), Position);
			EXPECT_EQ(GetSelectedSide(RemoteSwitch), GetSelectedSide(Switch));
			EXPECT_EQ(Remote->GetSwitchPosition(), Position);
			EXPECT_EQ(Remote->GetNumSwitchPositions(), 3);
			EXPECT_EQ(Remote->GetVisualState(), State);
			EXPECT_EQ(Remote->FindComponentByClass<UKRColoredInstanceMeshProxy>()->GetInstanceCustomData()[12], State);
			IKRUseableInterface::Execute_OnUse(Remote, Ada, FUseState());
			// Gives the request time to reach the server and the new position time to come back.
			Advance(0.5);
		}

		// The lever follows its switch to a new track, also at the client.
		const AKRBuildableRailroadTrack* const NewTrack = AKRBuildableRailroadTrack::Split(Switch->GetTrack(), 2000.f, true)[1];
		Advance(3, 0.1f);
		Switch = NewTrack->GetConnection(1);
		EXPECT_EQ(Lever->GetControlledConnection(), Switch);
		ASSERT_TRUE(Remote->GetControlledConnection());
		EXPECT_EQ(Remote->GetControlledConnection()->GetOwner()->GetActorLocation(), NewTrack->GetActorLocation());
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Remote));

		// Whatever moves the switch moves the lever.
		Switch->SetSwitchPosition(2);
		EXPECT_EQ(Lever->GetSwitchPosition(), 2);
		// A lever with a switch is not dismantled by itself, neither here nor at the client.
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Lever));
		Switch->GetConnection(2)->GetTrack()->Destroy();
		EXPECT_EQ(Lever->GetNumSwitchPositions(), 2);
		// With two branches left, the position falls from 2 to 1 and shows 300; with three, 1
		// showed 100. The state depends on the number of branches too.
		EXPECT_EQ(Lever->GetVisualState(), 300);
	}

	TEST_F(FTrackSwitches, ALeverDoesNotThrowASwitchUnderATrain)
	{
		UKRRailroadTrackConnectionComponent* const Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 } });
		AKRBuildableRailroadSwitchControl* const Lever = PlaceLever(Switch);
		Tick();
		AKRTrain* const Train = PlaceTrain(Switch->GetTrack(), 1000, TEXT("D"));
		AKRBuildableRailroadTrack* const Branch = Switch->GetConnection(1)->GetTrack();
		// Track, offset and whether the lever may throw. The first track is 5000 long, so 4451 is
		// 549 before the switch and too near, while 550 is enough. On the branch offsets start at
		// the switch, and the limit is 1200.
		const std::tuple<AKRBuildableRailroadTrack*, float, bool> Cases[] = { { Switch->GetTrack(), 5000 - 549.f, false },
			{ Switch->GetTrack(), 5000 - 550.f, true }, { Branch, 1199, false }, { Branch, 1200, true } };
		for (const auto& [Track, Offset, bIsClear] : Cases)
		{
			GetVehicle(Train, 0)->SetTrackPosition(FRailroadTrackPosition(Track, Offset, 1.f));
			// Read anew each time, because the clear cases do move the switch.
			const int32 Before = Switch->GetSwitchPosition();
			Lever->ToggleSwitchPosition();
			EXPECT_EQ(Switch->GetSwitchPosition() != Before, bIsClear) << Offset;
		}
	}

	TEST_F(FTrackSwitches, ATrackUnderAVehicleIsDismantledOnlyTogetherWithIt)
	{
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 0, 0 }, { 3000, 0, 0 }, { 6000, 0, 0 } });
		AActor* const Vehicle = GetVehicle(PlaceTrain(Line[0], 1500, TEXT("D")), 0);
		// Selected lists what would be dismantled along with the track.
		const auto GetReasons = [](const AKRBuildableRailroadTrack* Track, const TArray<AActor*>& Selected)
		{
			TArray<TSubclassOf<UKRConstructDisqualifier>> Reasons;
			IKRDismantleInterface::Execute_GetDismantleDisqualifiers(Track, Reasons, Selected);
			return Reasons;
		};
		EXPECT_TRUE(IKRDismantleInterface::Execute_SupportsDismantleDisqualifiers(Line[0]));
		EXPECT_FALSE(IKRDismantleInterface::Execute_CanDismantle(Line[0]));
		EXPECT_TRUE(IKRDismantleInterface::Execute_CanDismantle(Line[1]));
		EXPECT_EQ(GetReasons(Line[0], { Line[0] }), TArray<TSubclassOf<UKRConstructDisqualifier>>({ UKRDDRailwayHasVehicles::StaticClass() }));
		EXPECT_TRUE(GetReasons(Line[0], { Line[0], Vehicle }).IsEmpty());
		EXPECT_TRUE(GetReasons(Line[1], { Line[1] }).IsEmpty());
		TArray<AActor*> Dependencies;
		IKRDismantleInterface::Execute_GetDismantleDependencies(Line[0], Dependencies);
		EXPECT_EQ(Dependencies, TArray<AActor*>({ Vehicle }));

		// The same vehicle now gives the reason meant for platforms.
		Line[0]->SetIsOwnedByPlatform(true);
		EXPECT_EQ(GetReasons(Line[0], {}), TArray<TSubclassOf<UKRConstructDisqualifier>>({ UKRDDRailroadPlatformHasVehicles::StaticClass() }));
	}

	TEST_F(FTrackSwitches, LeversGoWithTheTrackOrWithTheLastBranchButOne)
	{
		UKRRailroadTrackConnectionComponent* const Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 }, { 5000, -2000, 0 } });
		AKRBuildableRailroadSwitchControl* const Lever = PlaceLever(Switch);
		Tick();
		// The position moves to a branch that is left, so the second call finds another track.
		IKRDismantleInterface::Execute_Dismantle(Switch->GetConnectionAtSwitchPosition()->GetTrack());
		EXPECT_FALSE(Lever->GetIsDismantled()) << "Two branches are left.";
		IKRDismantleInterface::Execute_Dismantle(Switch->GetConnectionAtSwitchPosition()->GetTrack());
		EXPECT_TRUE(Lever->GetIsDismantled());
		EXPECT_FALSE(Switch->GetSwitchControl());

		// One branch is left now, so it is the loss of the track before the switch that takes this
		// lever.
		AKRBuildableRailroadSwitchControl* const Second = PlaceLever(Switch);
		IKRDismantleInterface::Execute_Dismantle(Switch->GetTrack());
		EXPECT_TRUE(Second->GetIsDismantled());
		EXPECT_FALSE(IsValid(SpawnBuilding(*World, TEXT("Railroad/Build_PointsLever"), { 0, 9000, 0 }))) << "A lever without a switch removes itself.";
	}

	TEST_F(FTrackSwitches, JointsSwitchesAndLeversSurviveASaveAndAreRepaired)
	{
		UKRRailroadTrackConnectionComponent* Switch = LaySwitch({ { 5000, 0, 0 }, { 5000, 2000, 0 }, { 5000, -2000, 0 } });
		// Kept as a place, since pointers into the old world are of no use after the restart.
		const FVector LeverLocation = PlaceLever(Switch)->GetActorLocation();
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(*World, { { 0, 9000, 0 }, { 3000, 9000, 0 }, { 6000, 9000, 0 } });
		Tick();
		// Set after the tick, or sorting would put another branch behind the index.
		Switch->SetSwitchPosition(2);

		// Only one side knows of this joint.
		SetValue<TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>>>(Line[0]->GetConnection(1), TEXT("mConnectedComponents"), {});

		// Opened before the restart, because the repair is logged while the save is loaded.
		FLogLines Lines;
		World = &Restart(*World);
		Switch = CastChecked<AKRBuildableRailroadTrack>(FindBuildableAt(*World, { -5000, 0, 0 }))->GetConnection(1);
		EXPECT_EQ(Switch->GetNumConnections(), 3);
		// Checked before and after a tick, since sorting after loading must not change the
		// selected branch.
		EXPECT_EQ(GetSelectedSide(Switch), 2000);
		auto* const Lever = FindBuildingAt<AKRBuildableRailroadSwitchControl>(*World, LeverLocation);
		ASSERT_TRUE(Lever);
		EXPECT_EQ(Switch->GetSwitchControl(), Lever);
		EXPECT_EQ(Lever->GetSwitchPosition(), 2);
		Tick();
		EXPECT_EQ(GetSelectedSide(Switch), 2000);

		EXPECT_EQ(Lines.Count(TEXT("found a uni-directional connection")), 1);
		auto* const First = FindBuildingAt<AKRBuildableRailroadTrack>(*World, { 0, 9000, 0 });
		// The missing side is filled in from the other one, where writing a blueprint would cut
		// the joint.
		EXPECT_EQ(First->GetConnection(1)->GetConnectionAtSwitchPosition()->GetTrack(), FindBuildableAt(*World, { 3000, 9000, 0 }));
	}
}
