/*
 * Tests tubes that carry players: building them, cutting attachments into them, travelling through
 * them, and what replication and saves keep. The tests build through a player's build gun or put
 * pieces straight onto the server, then look at the joints or follow a traveller. Travel takes him
 * from piece to piece by calling enter, move and exit in that order, while a few tests use the
 * real movement instead. After pieces are put on the server, a Replicate comes before a client
 * aims at them.
 */
#include "Belts.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildablePassthroughPipeHyper.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePipeHyperBooster.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Builders.h"
#include "Character/KRPipeHyperTravel.h"
#include "OldSaves.h"
#include "PipeBuilders.h"
#include "PowerGrid.h"

namespace
{
	constexpr float StartSpeed = 300.f;
	const FVector TubeStart = Site + FVector(0, 0, 200);

	/** How a journey has ended. */
	struct FJourney
	{
		/** The building that the traveller has left the tubes into, or that has turned him back; null for an open end. */
		const AActor* End = nullptr;
		FVector Location;
		float Speed = StartSpeed;
	};

	/** Moves a traveller through the pieces as the movement does, from a connection into its partner. He must never jump. */
	FJourney Travel(AKRCharacterPlayer* Player, const UKRPipeConnectionComponentBase* From)
	{
		constexpr float Step = 25.f;
		FJourney Journey{ .Location = From->GetComponentLocation() };
		while (From->IsConnected())
		{
			UKRPipeConnectionComponentBase* const Entry = From->GetConnection();
			IKRPipeHyperInterface* const Piece = Cast<IKRPipeHyperInterface>(Entry->GetOwner());
			IKRPipeHyperInterface::FPipeData Data;
			// A mouth at the far end and a booster without power both refuse entry, so either one
			// ends the journey here and becomes its End.
			if (!Piece || Piece->OnPipeEnterReal(Player, Entry, Data, {}) != EPipeHyperEnterResult::PHER_Enter)
			{
				Journey.End = Entry->GetOwner();
				break;
			}

			float Unused = 0.f;
			// The connection found at progress 0 is the start of the path. If he came in there he
			// moves forwards; otherwise he starts at the full length and counts down with a
			// negative speed.
			const bool bForwards = Piece->GetConnectionToTransitThrough(Player, Data, 0.f, Unused) == Entry;
			FPlayerPipeHyperData State;
			State.mPipeLengthReal = Piece->GetLengthAlongPipe(Player, Data);
			State.mPipeProgressReal = bForwards ? 0.f : State.mPipeLengthReal;
			float Speed = bForwards ? Journey.Speed : -Journey.Speed;
			// The exit is asked for after each step, so at least one step is made. The clamp lets
			// the last step land exactly on the end: a path of 590 takes 23 steps to 575 and then
			// one of 15.
			for (From = nullptr; !From; From = Piece->GetConnectionToTransitThrough(Player, Data, State.mPipeProgressReal, Unused))
			{
				// The piece gets both the last and the new progress, so it can tell what he has
				// passed in this step. It may change Speed in the call below, which is how a boost
				// reaches the journey.
				State.mPipeProgressLast = State.mPipeProgressReal;
				State.mPipeProgressReal = FMath::Clamp(State.mPipeProgressReal + (bForwards ? Step : -Step), 0.f, State.mPipeLengthReal);
				Piece->OnPipeMoveStep(Player, Data, Step, State, Speed, Unused);

				FVector Location, Direction;
				Piece->GetLocationAndRotationAlongPipe(Player, Data, State.mPipeProgressReal, Location, Direction);
				// The first step into a piece is measured from the end of the one before, so this
				// also catches joined ends that lie apart. With a step of 25 the limit is 33.
				EXPECT_LT(FVector::Dist(Location, Journey.Location), Step + 8);
				Journey.Location = Location;
			}
			EXPECT_TRUE(
				Piece->GetPossibleConnectionsToTransitionThrough(Player, Entry).ContainsByPredicate([From](const auto& Exit) { return Exit.Key == From; }));
			Piece->OnPipeExitReal(Player, Data);
			Journey.Speed = FMath::Abs(Speed);
		}
		return Journey;
	}

	using OldTubes = FBuildingFixture;

	// Adds tubes to the pipe fixture. Ada builds as a client, while the traveller is her character
	// on the server.
	class Tubes : public FPipeBuilders
	{
	public:
		AKRCharacterPlayer* GetTraveller() const { return CastChecked<AKRCharacterPlayer>(Ada.OnServer->GetOwner()); }

		AKRBuildablePipeHyper* PutTube(const FVector& From, const FVector& To, AKRBuildableBlueprintDesigner* Designer = nullptr)
		{
			// The spline is relative to the tube, which stands unturned at From, so its far end is
			// To - From. Nothing is joined here; tests that need a joint call SetConnection
			// themselves.
			return SpawnBuilding<AKRBuildablePipeHyper>(Server, TEXT("Pipes/Build_Tube"), From,
				[&](AKRBuildablePipeHyper& Tube)
				{
					*Tube.GetMutableSplinePointData() = MakeStraightSpline(To - From);
					Tube.SetBuiltWithRecipe(LoadContentClass(TEXT("Pipes/Recipe_Tube")));
					Tube.SetInsideBlueprintDesigner(Designer);
				});
		}

		void Aim(const TCHAR* Recipe, const FVector& Point)
		{
			Ada.Gun->Hold(Recipe);
			Ada.Gun->AimAt(Point, Point + FVector(0, -400, 0));
		}

		/** Returns how much clay dismantling the building gives back. Of all the buildings of a line, only its tubes cost clay. */
		static int32 ClayRefundOf(AActor* Building)
		{
			TArray<FInventoryStack> Refund;
			IKRDismantleInterface::Execute_GetDismantleRefund(Building, Refund, false);
			int32 Clay = 0;
			for (const FInventoryStack& Stack : Refund)
			{
				EXPECT_GT(Stack.NumItems, 0);
				Clay += Stack.Item.ItemClass == LoadContentClass(TEXT("Items/Desc_Clay")) ? Stack.NumItems : 0;
			}
			return Clay;
		}
	};
}

TEST_F(Tubes, AClientsLineIsTravelledBothWaysWithOneBoostAndOnlyWithPower)
{
	Ada.Gun->Hold(TEXT("Pipes/Recipe_TubeMouth"));
	Ada.Gun->AimAt(Site);
	// Click tells whether the click completed the building: a mouth needs one, and the tube below
	// three, one at its start and two at its far end.
	EXPECT_TRUE(Ada.Click());
	AKRPipeHyperStart* const West = Build<AKRPipeHyperStart>();
	EXPECT_FALSE(West->CanProduce());

	Ada.Gun->Hold(TEXT("Pipes/Recipe_Tube"));
	Ada.AimAtPort(West->mConnection0);
	EXPECT_FALSE(Ada.Click());
	Ada.Gun->AimAt(Site + FVector(4000, 0, 0));
	EXPECT_FALSE(Ada.Click());
	EXPECT_TRUE(Ada.Click());
	// This is the refund for the whole line. The same 10 must come back in the end, after three
	// pieces have been cut into it.
	EXPECT_EQ(ClayRefundOf(Build()), 10);
	EXPECT_TRUE(West->CanProduce());

	Aim(TEXT("Pipes/Recipe_TubeMouth"), TubeStart + FVector(3900, 0, 0));
	const AKRPipeHyperStart* const East = Build<AKRPipeHyperStart>();
	Aim(TEXT("Pipes/Recipe_TubeBooster"), TubeStart + FVector(1000, 0, 0));
	// The scroll turns the booster to face west, so the journeys below try it both with and
	// against its direction.
	Ada.GetHologram()->Scroll(1);
	Ada.Gun->AimAt(TubeStart + FVector(1000, 0, 0));
	AKRBuildablePipeHyperBooster* const Booster = Build<AKRBuildablePipeHyperBooster>();
	EXPECT_LT(Booster->GetActorForwardVector().X, -0.999);
	Aim(TEXT("Pipes/Recipe_TubeFork"), TubeStart + FVector(2700, 0, 0));
	Build();

	// Without power the booster turns him back on either side. From the east he has passed the
	// fork by then.
	EXPECT_EQ(Travel(GetTraveller(), West->mConnection0).End, Booster);
	EXPECT_EQ(Travel(GetTraveller(), East->mConnection0).End, Booster);

	Wire(SpawnPowerSource(Server, Site + FVector(1000, 500, 0), 100.f), Booster);
	Advance(6, 0.1f);
	for (const auto& [From, To] : { std::pair<const AKRPipeHyperStart*, const AKRPipeHyperStart*>(West, East), { East, West } })
	{
		const FJourney Journey = Travel(GetTraveller(), From->mConnection0);
		EXPECT_EQ(Journey.End, To);
		EXPECT_TRUE(IsNear(Journey.Location, To->mConnection0->GetComponentLocation()));
		// The boost must count once in either direction: 300 + 1000 = 1300.
		EXPECT_EQ(Journey.Speed, StartSpeed + 1000.f);
	}

	// A traveller who vanishes inside draws power only until the next factory tick.
	IKRPipeHyperInterface::FPipeData Data;
	EXPECT_EQ(Booster->GetPowerInfo()->GetTargetConsumption(), 1.f);
	// No OnPipeExitReal follows this, so the booster has to notice by itself that nobody is inside
	// any more.
	Booster->OnPipeEnterReal(GetTraveller(), Booster->mConnection0, Data, {});
	EXPECT_EQ(Booster->GetPowerInfo()->GetTargetConsumption(), 20.f);
	Advance(0.2);
	EXPECT_EQ(Booster->GetPowerInfo()->GetTargetConsumption(), 1.f);

	int32 Clay = 0;
	for (AKRBuildable* const Building : FindStanding<AKRBuildable>(Restart(Server)))
	{
		Clay += Building->IsA<AKRBuildablePipeHyper>() || Building->IsA<AKRBuildablePipeHyperAttachment>() ? ClayRefundOf(Building) : 0;
	}
	EXPECT_EQ(Clay, 10);
}

TEST_F(Tubes, AnAttachmentLeavesARemnantOnEachSideAndNeverOwesTube)
{
	PutTube(TubeStart, TubeStart + FVector(590, 0, 0));
	Replicate();
	// The first two cases mirror each other: 249 is too near the start, and 341 = 590 - 249 is
	// just as near to the end. The case that fits comes last, because Build goes on from the last
	// aim.
	for (const auto& [Offset, Reasons] : { std::pair(249.0, TEXT("InvalidPlacement")), std::pair(341.0, TEXT("InvalidPlacement")), std::pair(251.0, TEXT("")) })
	{
		Aim(TEXT("Pipes/Recipe_TubeBooster"), TubeStart + FVector(Offset, 0, 0));
		EXPECT_EQ(Ada.Send(), Reasons) << Offset;
	}
	AKRBuildablePipeHyperBooster* const Booster = Build<AKRBuildablePipeHyperBooster>();
	EXPECT_EQ(Booster->mBuiltWithPipelineCostMultiplier, 0);
	EXPECT_EQ(ClayRefundOf(Booster), 0);

	Aim(PumpRecipe, TubeStart + FVector(500, 0, 0));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("InvalidAimLocation"));
}

TEST_F(Tubes, AnAttachmentInAGapJoinsTheTubesAtBothItsEnds)
{
	const FVector Gap = Site + FVector(0, 0, 175); // An attachment that is aimed at the ground hovers at this height.
	const AKRBuildablePipeHyper* const Before = PutTube(Gap - FVector(1000, 0, 0), Gap - FVector(150, 0, 0));
	const AKRBuildablePipeHyper* const After = PutTube(Gap + FVector(150, 0, 0), Gap + FVector(1000, 0, 0));
	Replicate();
	// The first target lies on a tube, 20 before its end, and the second on the ground in the gap.
	// Both must put the fork where it meets both tubes, so it is dismantled after each round to
	// clear the gap.
	for (const FVector& Target : { Gap - FVector(170, 0, 0), Site })
	{
		Ada.Gun->Hold(TEXT("Pipes/Recipe_TubeFork"));
		Ada.Gun->AimAt(Target, Target + FVector(0, -400, 400));
		AKRBuildable* const Fork = Build();
		EXPECT_EQ(NeighbourAt(Before->GetConnection1()), Fork);
		EXPECT_EQ(NeighbourAt(After->GetConnection0()), Fork);
		IKRDismantleInterface::Execute_Dismantle(Fork);
		Replicate();
	}

	// One that stands inside another one is not joined to that.
	for (const TCHAR* Recipe : { TEXT("Pipes/Recipe_TubeFork"), TEXT("Pipes/Recipe_TubeBooster") })
	{
		// This spot is 2000 away from the tubes. The fork goes first and has nothing to join; the
		// booster then stands inside it and is the case that counts.
		const FVector Ground = Site + FVector(0, 2000, 0);
		Ada.Gun->Hold(Recipe);
		Ada.Gun->AimAt(Ground, Ground + FVector(0, -400, 50));
		EXPECT_FALSE(FindComponent<UKRPipeConnectionComponentBase>(Build(), TEXT("Connection0"))->IsConnected());
	}
}

TEST_F(Tubes, ATubeThatIsCutBehindATravellerStaysJoinedToTheNextOne)
{
	AKRBuildablePipeHyper* const First = PutTube(TubeStart, TubeStart + FVector(2000, 0, 0));
	const AKRBuildablePipeHyper* const Next = PutTube(TubeStart + FVector(2000, 0, 0), TubeStart + FVector(9000, 0, 0));
	First->GetConnection1()->SetConnection(Next->GetConnection0());
	Replicate();
	ASSERT_TRUE(GetTraveller()->GetKRMovementComponent()->EnterPipeHyperDirect(First->GetConnection0(), 1.f));
	// He has to be well beyond the cut at 500, but still on the tube that the cut replaces, which
	// ends at 2000.
	ASSERT_TRUE(AdvanceUntil([&] { return GetTraveller()->GetActorLocation().X > TubeStart.X + 1800; }, 10));

	// He reaches the end of the old tube before that has dissolved.
	Host.Gun->Hold(TEXT("Pipes/Recipe_TubeFork"));
	Host.Gun->AimAt(TubeStart + FVector(500, 0, 0));
	Host.Build<AKRBuildable>();
	Advance(3);
	EXPECT_GT(GetTraveller()->GetActorLocation().X, TubeStart.X + 3000);
	const UKRPipeConnectionComponentBase* const Joint = Next->GetConnection0();
	// The partner must lead back to the joint as well, since IsConnected alone would not show a
	// link that holds in one direction.
	EXPECT_TRUE(Joint->IsConnected() && Joint->GetConnection()->GetConnection() == Joint);
}

TEST_F(Tubes, ATravellerLeavesTheOpenEndFreeThatHePasses)
{
	const AKRBuildablePipeHyper* const Open = PutTube(TubeStart, TubeStart + FVector(1000, 0, 0));
	// The joint of these two tubes lies 50 beside the open end, so a search for connections near
	// that end could find it.
	const AKRBuildablePipeHyper* const First = PutTube(TubeStart + FVector(0, 50, 0), TubeStart + FVector(1000, 50, 0));
	const AKRBuildablePipeHyper* const Next = PutTube(TubeStart + FVector(1000, 50, 0), TubeStart + FVector(2000, 50, 0));
	First->GetConnection1()->SetConnection(Next->GetConnection0());
	ASSERT_TRUE(GetTraveller()->GetKRMovementComponent()->EnterPipeHyperDirect(Open->GetConnection0(), 1.f));
	ASSERT_TRUE(AdvanceUntil([&] { return !GetTraveller()->GetKRMovementComponent()->IsInHyperPipe(); }, 10));
	EXPECT_FALSE(Open->GetConnection1()->IsConnected());
}

TEST_F(Tubes, WhatIsJoinedToATubeStandsInTheSameBlueprintDesigner)
{
	auto* const Designer = Put<AKRBuildableBlueprintDesigner>(TEXT("Blueprints/Build_DraftingHall"), Site);
	const FVector Middle = Site + FVector(0, 0, 300);
	const FVector Edge = Site + FVector(2380, 0, 300);
	const FVector NearFloor = Site + FVector(0, 1000, 250);
	// Both tubes belong to the designer, so a refusal comes from where the new piece would stand.
	// Middle and Edge are the two ends of one tube, and NearFloor is the start of the other, 50
	// lower.
	PutTube(Middle, Edge, Designer);
	PutTube(NearFloor, NearFloor + FVector(1000, 0, 0), Designer);
	Replicate();
	const struct
	{
		const TCHAR* Recipe;
		FVector Point;
		const TCHAR* Reasons;
	} Cases[] = {
		{ TEXT("Pipes/Recipe_TubeBooster"), Middle, TEXT("") },
		{ TEXT("Pipes/Recipe_TubeBooster"), Edge, TEXT("DesignerWorldCommingling") },
		{ TEXT("Pipes/Recipe_TubeMouth"), Middle, TEXT("") },
		{ TEXT("Pipes/Recipe_TubeMouth"), NearFloor, TEXT("DesignerWorldCommingling") },
	};
	for (const auto& Case : Cases)
	{
		Aim(Case.Recipe, Case.Point);
		EXPECT_EQ(Ada.Send(), Case.Reasons) << TCHAR_TO_UTF8(Case.Recipe);
	}
}

TEST_F(Tubes, MayHaveTheirMouthsBesideEachOtherButNotInOnePlace)
{
	// Looks along X, where Aim looks from the side, and takes up the recipe anew for each try.
	const auto AimFromTheFront = [&](const FVector& Point)
	{
		Ada.Gun->Hold(TEXT("Pipes/Recipe_TubeMouth"));
		Ada.Gun->AimAt(Point, Point + FVector(500, 0, 170));
	};
	AimFromTheFront(Site);
	const AKRPipeHyperStart* const Mouth = Build<AKRPipeHyperStart>();
	AimFromTheFront(Site);
	EXPECT_THAT(TCHAR_TO_UTF8(*Ada.Send()), testing::HasSubstr("IdenticalOverlappingBuildable"));

	AimFromTheFront(Site + FVector(0, 200, 0));
	// The second mouth must stay where it was aimed, 200 from the first, and not be drawn towards
	// it.
	EXPECT_NEAR(Build()->GetActorLocation().Y, Site.Y + 200, 1);
	EXPECT_FALSE(Mouth->mConnection0->IsConnected());
}

TEST_F(Tubes, TakeInABuilderWhoStandsWhereHePutsTheirMouth)
{
	PutTube(TubeStart, TubeStart + FVector(4000, 0, 0));
	const FTestBuilder Bo(*this, Server, OpenClient(Server, TEXT("?Name=Bo")), Site - FVector(110, 0, 0));
	Bo.Give(TEXT("Items/Desc_TinPlate"), 20);
	Bo.Choose(TEXT("Pipes/Recipe_TubeMouth"));
	Bo.LookAt(TubeStart + FVector(50, 0, 0));
	Bo.Click();
	// The mouth must take him in without further input from him. This is read from his character
	// on the server, not from his own client.
	ASSERT_TRUE(AdvanceUntil([&] { return Bo.ServerCharacter->IsInHyperTube(); }, 2));
	EXPECT_EQ(FindStanding<AKRPipeHyperStart>(Server).Num(), 1);
	EXPECT_LT(Bo.Count(TEXT("Items/Desc_TinPlate")), 20);
	EXPECT_FALSE(Bo.ServerHologram());
}

TEST_F(Tubes, AForkTakesTheLastDefaultRouteAndKeepsItsLabelsOnClientsAndInSaves)
{
	AKRBuildablePipeHyperJunction* const Fork = Put<AKRBuildablePipeHyperJunction>(TEXT("Pipes/Build_TubeFork"), TubeStart);
	UKRPipeConnectionComponentBase* const Branch = FindComponent<UKRPipeConnectionComponentBase>(Fork, TEXT("Connection2"));
	UKRPipeConnectionComponentBase* const Feeder = PutTube(TubeStart - FVector(800, 0, 0), TubeStart - FVector(150, 0, 0))->GetConnection1();
	Feeder->SetConnection(Fork->mConnection0);
	EXPECT_EQ(Fork->GetConnectionInfoListForConnection(Fork->mConnection0)[0].ConnectionLabel.ToString(), TEXT("Exit 3"));
	EXPECT_TRUE(IsNear(Travel(GetTraveller(), Feeder).Location, Fork->mConnection1->GetComponentLocation()));

	const FLogLines Log;
	// The feeder belongs to the neighbouring tube, so this edit is refused with the one log line.
	// The next two name the fork's own branch: the later one replaces the label Pit and the icon
	// 1, and makes the branch the default.
	Fork->UpdateConnectionInfo({ Feeder, FText::FromString(TEXT("Elsewhere")), 0, true });
	Fork->UpdateConnectionInfo({ Branch, FText::FromString(TEXT("Pit")), 1, false });
	Fork->UpdateConnectionInfo({ Branch, FText::FromString(TEXT("Clay pit")), 4, true });
	EXPECT_EQ(Log.Count(TEXT("with an invalid connection")), 1);
	EXPECT_TRUE(IsNear(Travel(GetTraveller(), Feeder).Location, Branch->GetComponentLocation()));

	IKRPipeHyperInterface::FPipeData Data;
	float Distance = 0.f;
	EXPECT_EQ(Fork->OnPipeEnterReal(GetTraveller(), Feeder, Data, {}), EPipeHyperEnterResult::PHER_Reverse);
	// This looks for the nearest path, not the default route. Path 2 runs straight from X = -150
	// to 150, so the point at X = 20 lies 150 + 20 = 170 along it, and the 30 to the side do not
	// count.
	EXPECT_TRUE(Fork->FindDistanceClosestToWorldLocation(GetTraveller(), TubeStart + FVector(20, -30, 0), FVector::ZeroVector, Data, Distance));
	EXPECT_EQ(Data.CastChecked<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex, 2);
	EXPECT_NEAR(Distance, 170, 0.5);

	const auto ExpectEdited = [](UWorld* World)
	{
		const AKRBuildablePipeHyperJunction* const Copy = FindBuildingAt<AKRBuildablePipeHyperJunction>(World, TubeStart);
		ASSERT_TRUE(Copy);
		// The journey above entered by mConnection0. The new default has to hold for an entry by
		// mConnection1 too.
		EXPECT_EQ(GetNameSafe(Copy->GetDefaultOutputConnection(Copy->mConnection1)), TEXT("Connection2"));
		EXPECT_EQ(Copy->GetConnectionInfoList().Last().ConnectionLabel.ToString(), TEXT("Clay pit"));
		EXPECT_EQ(Copy->GetConnectionInfoList().Last().ConnectionIconIndex, 4);
	};
	Replicate();
	ExpectEdited(Ada.GetWorld());
	ExpectEdited(Restart(Server));
}

TEST_F(Tubes, ASimulatedTravellerEntersAnIdleBoosterAndTakesThePathThatTheServerHasSent)
{
	const FVector ForkLocation = TubeStart + FVector(1000, 0, 0);
	// The booster gets no power here, so Ada's own character is turned back. The simulated one
	// must still enter, since his moves come from the server.
	Put(TEXT("Pipes/Build_TubeBooster"), TubeStart);
	Put(TEXT("Pipes/Build_TubeFork"), ForkLocation);
	AddBuilder(TEXT("?Name=Bo"));
	AKRBuildablePipeHyperBooster* const Booster = FindBuildingAt<AKRBuildablePipeHyperBooster>(Ada.GetWorld(), TubeStart);
	AKRBuildablePipeHyperJunction* const Fork = FindBuildingAt<AKRBuildablePipeHyperJunction>(Ada.GetWorld(), ForkLocation);
	ASSERT_TRUE(Booster && Fork);

	int32 NumSimulated = 0;
	for (TActorIterator<AKRCharacterPlayer> It(Ada.GetWorld()); It; ++It)
	{
		const bool bIsSimulated = It->GetLocalRole() == ROLE_SimulatedProxy;
		NumSimulated += bIsSimulated;
		IKRPipeHyperInterface::FPipeData Data, Sent;
		EXPECT_EQ(Booster->OnPipeEnterReal(*It, Booster->mConnection0, Data, {}) == EPipeHyperEnterResult::PHER_Enter, bIsSimulated);

		// Path 1 does not touch the entry, and there is no path 3. The default exit is at the end of path 2.
		for (const int32 SentRoute : { 1, 3 })
		{
			Sent.InitializeAs<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex = SentRoute;
			Fork->OnPipeEnterReal(*It, Fork->mConnection0, Data, Sent);
			// A simulated traveller takes path 1 as sent, though it does not fit the entry, while
			// 3 is out of range and falls back to the default, path 2. Ada's own character ignores
			// what was sent and gets 2 both times.
			EXPECT_EQ(Data.CastChecked<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex, bIsSimulated && SentRoute == 1 ? 1 : 2);
		}
	}
	// Without a simulated character in her world, the loop would pass and prove nothing about him.
	EXPECT_GT(NumSimulated, 0);
}

TEST_F(Tubes, ATubeLeadsThroughAHoleInAFloor)
{
	const FVector Middle = Site + FVector(0, 0, 1000);
	Put(TEXT("Architecture/Build_SolidSlab"), Middle);
	const AKRPipeHyperStart* const Mouth = Put<AKRPipeHyperStart>(TEXT("Pipes/Build_TubeMouth"), Site - FVector(1200, 0, 0));
	Replicate();
	Ada.Gun->Hold(TEXT("Pipes/Recipe_TubeHole"));
	Ada.Gun->AimAt(Middle);
	const AKRBuildablePassthroughPipeHyper* const Hole = Build<AKRBuildablePassthroughPipeHyper>();

	Ada.Gun->Hold(TEXT("Pipes/Recipe_Tube"));
	Ada.AimAtPort(Mouth->mConnection0);
	EXPECT_FALSE(Ada.Click());
	// The aim comes from 500 below, so that the tube meets the hole from the underside of the
	// slab. With its far end on the hole, the tube needs two clicks in all.
	Ada.Gun->AimAt(Middle, Middle - FVector(0, 0, 500));
	EXPECT_TRUE(Ada.Click());
	Build();

	const FJourney Journey = Travel(GetTraveller(), Mouth->mConnection0);
	// The upper side of the hole is open, so he leaves there with no building as his End.
	EXPECT_EQ(Journey.End, nullptr);
	EXPECT_TRUE(IsNear(Journey.Location, Middle + FVector(0, 0, 47)));
	EXPECT_EQ(Hole->GetSnappedBuildingThickness(), 100.f);
}

TEST_F(OldTubes, ATurnedTubeFromVersion41LosesItsRotationButKeepsItsPlace)
{
	const auto ExpectTube = [](UWorld* World, double Yaw)
	{
		const AKRBuildablePipeHyper* const Tube = FindBuildingAt<AKRBuildablePipeHyper>(World, TubeStart);
		ASSERT_TRUE(Tube);
		EXPECT_NEAR(Tube->GetActorRotation().Yaw, Yaw, 0.01);
		EXPECT_TRUE(IsNear(Tube->GetSplineComponent()->GetWorldLocationAtSplinePoint(1), TubeStart + FVector(0, 1000, 0)));
		EXPECT_TRUE(IsNear(Tube->GetConnection1()->GetComponentLocation(), TubeStart + FVector(0, 1000, 0)));
	};
	FTestWorld& First = Open();
	// The spline runs along X in the tube's own space, so the turn by 90 degrees puts its far end
	// at Y + 1000 in the world.
	SpawnBuilding<AKRBuildablePipeHyper>(First, LoadContentClass(TEXT("Pipes/Build_Tube")), FTransform(FRotator(0, 90, 0), TubeStart),
		[](AKRBuildablePipeHyper& Tube) { *Tube.GetMutableSplinePointData() = MakeStraightSpline(FVector(1000, 0, 0)); });

	FTestWorld& Second = Restart(First);
	ExpectTube(Second, 90);
	// Loaded as version 41 the tube has a yaw of 0, so its spline has to carry the turn instead
	// for both the spline point and the connection to stay at Y + 1000.
	ExpectTube(RestartAsVersion(*this, Second, 41), 0);
}
