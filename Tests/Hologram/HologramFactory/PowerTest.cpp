#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Components/StaticMeshComponent.h"
#include "Hologram/KRPowerPoleWallHologram.h"
#include "Hologram/KRPowerTowerHologram.h"
#include "Hologram/KRWireHologram.h"
#include "PowerGrid.h"
#include "FactoryBuilder.h"

namespace
{
	constexpr const TCHAR* WireRecipe = TEXT("Power/Recipe_TinWire");
	constexpr const TCHAR* MastRecipe = TEXT("Power/Recipe_Mast");

	class PowerHolograms : public FFactoryBuilder
	{
	public:
		void AimAtSocket(AKRBuildable* Building, int32 Index = 0) { AimAtPointOf(Building, GetSocket(Building, Index)->GetComponentLocation()); }
		void AimAtWire(AKRBuildableWire* Line) { AimAtPointOf(Line, (Line->GetConnectionLocation(0) + Line->GetConnectionLocation(1)) / 2); }

		AKRWireHologram* StartWire(AKRBuildable* From, int32 Index = 0)
		{
			AKRWireHologram* const Hologram = Hold<AKRWireHologram>(WireRecipe);
			AimAtSocket(From, Index);
			EXPECT_FALSE(Release());
			EXPECT_TRUE(Hologram->ShouldBuildGunHitWireMeshes()) << "A release must not fix the start.";
			EXPECT_FALSE(Press());
			return Hologram;
		}

		/** Presses on a wire with a pole, drags the pole aside, and releases. */
		AKRHologram* Split(AKRBuildableWire* Line, const TCHAR* Recipe = MastRecipe)
		{
			AKRHologram* const Hologram = Hold(Recipe);
			AimAtWire(Line);
			EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
			EXPECT_FALSE(Press());
			Ada.Gun->AimAt(Site + FVector(1500, 1000, 0));
			EXPECT_TRUE(Release());
			return Hologram;
		}

		AKRBuildablePowerPole* Source = SpawnPowerSource(Server, Site, 50);
		AKRBuildablePowerPole* Load = SpawnPowerLoad(Server, Site + FVector(3000, 0, 0), 10);
	};
}

TEST_F(PowerHolograms, AWireJoinsTwoPolesAndCostsByItsLength)
{
	AKRWireHologram* const Hologram = StartWire(Source);
	Ada.Gun->AimAt(Site + FVector(0, 2000, 0));
	EXPECT_EQ(ReasonsOf(Hologram), TEXT("WireSnap")) << "No pole is unlocked.";

	AimAtSocket(Load);
	EXPECT_EQ(Hologram->GetBaseCostMultiplier(), 3);
	ASSERT_EQ(Hologram->GetWireInstances().Num(), 1);
	EXPECT_TRUE(IsNear(Hologram->GetWireInstances()[0].WireMesh->GetComponentLocation(), Site + FVector(1500, 0, 600)));
	EXPECT_TRUE(Press());

	// The second of two requests for the same link finds it taken.
	const FConstructHologramMessage Second = Ada.Gun->MakeMessage();
	Build();
	EXPECT_EQ(Judge(Second), TEXT("WireConnectionAlreadyExists"));
	Advance(0.5);
	EXPECT_TRUE(Load->HasPower());
}

TEST_F(PowerHolograms, AWireIsLimitedByItsLengthAndByTheRoomAtItsEnds)
{
	const struct
	{
		const TCHAR* Start;
		double Distance;
		int32 NumOtherWires;
		const TCHAR* Reasons;
	} Cases[] = {
		{ TEXT("Power/Build_Mast"), 10000, 3, TEXT("") },
		{ TEXT("Power/Build_Mast"), 10001, 0, TEXT("WireTooLong") },
		{ TEXT("Power/Build_Mast"), 1000, 4, TEXT("WireTooManyConnections") },
		{ TEXT("Power/Build_Mast"), 1000, 5, TEXT("WireTooManyConnections") },
		{ TEXT("Power/Build_LineTower"), 12000, 0, TEXT("") },
	};
	FVector From(-6000, 2000, 0);
	for (const auto& Case : Cases)
	{
		From.Y += 1000;
		AKRBuildable* const Start = Put(Case.Start, From);
		AKRBuildable* const End = Put(Case.Start, From + FVector(Case.Distance, 0, 0));
		StartWire(Start);
		AimAtSocket(End);
		for (int32 Index = 0; Index < Case.NumOtherWires; ++Index)
		{
			Wire(End, SpawnPole(Server, From + FVector(0, 100 + 100 * Index, 0)));
		}
		EXPECT_EQ(Judge(), Case.Reasons) << Case.Distance;
	}
}

TEST_F(PowerHolograms, APylonTakesTheWiresOfMastsAndOfTowersFromEitherEnd)
{
	AKRBuildable* const Pylon = Put(TEXT("Power/Build_Pylon"), Site + FVector(0, 3000, 0));
	AKRBuildable* const Tower = Put(TEXT("Power/Build_LineTower"), Site + FVector(3000, 3000, 0));
	for (const auto& [From, To] :
		{ std::pair(Pylon, static_cast<AKRBuildable*>(Load)), std::pair(static_cast<AKRBuildable*>(Source), Pylon), std::pair(Tower, Pylon) })
	{
		StartWire(From);
		AimAtSocket(To);
		ASSERT_EQ(Judge(), TEXT(""));
		const AKRBuildableWire* const Line = Build<AKRBuildableWire>();
		EXPECT_EQ(Line->GetConnection(0), GetSocket(From));
		EXPECT_EQ(Line->GetConnection(1), GetSocket(To));
	}
}

TEST_F(PowerHolograms, AWireThatEndsNowhereBringsAPoleOfTheStartsKind)
{
	const struct
	{
		const TCHAR* Start;
		int32 Socket;
		const TCHAR* Pole;
	} Cases[] = {
		{ TEXT("Machines/Build_Roller"), 0, TEXT("Power/Build_Mast") },
		{ TEXT("Power/Build_CrossMast"), 0, TEXT("Power/Build_CrossMast") },
		{ TEXT("Power/Build_LineTower"), 0, TEXT("Power/Build_LineTower") },
		{ TEXT("Power/Build_LineTower"), 1, TEXT("Power/Build_Mast") },
	};
	Unlock({ MastRecipe });
	FVector From(-3000, 0, 0);
	for (const auto& Case : Cases)
	{
		From.Y += 1500;
		AKRBuildable* const Start = Put(Case.Start, From);
		Start->SetBuiltWithRecipe(LoadContentClass(FString(Case.Start).Replace(TEXT("Build_"), TEXT("Recipe_"))));
		StartWire(Start, Case.Socket);
		Ada.Gun->AimAt(From + FVector(2000, 0, 0));

		const AKRBuildableWire* const Line = Build<AKRBuildableWire>();
		ASSERT_EQ(BuiltByChildren.Num(), 1);
		EXPECT_EQ(BuiltByChildren[0]->GetClass(), LoadContentClass(Case.Pole));
		EXPECT_EQ(Line->GetConnection(1), GetSocket(BuiltByChildren[0]));
		EXPECT_EQ(GetSocket(Start, Case.Socket)->GetNumConnections(), 1);
	}
	Tick();
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

TEST_F(PowerHolograms, ATowerThatNoPoleHologramPlacesGetsTheDefaultPole)
{
	Unlock({ MastRecipe });
	SetValue<UClass*>(
		ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Power/Build_LineTower"))), TEXT("mHologramClass"), AKRPowerTowerHologram::StaticClass());
	Hold(TEXT("Power/Recipe_LineTower"));
	Ada.Gun->AimAt(Site + FVector(0, 3000, 0));
	StartWire(Build());
	Ada.Gun->AimAt(Site + FVector(3000, 3000, 0));
	Build();
	ASSERT_EQ(BuiltByChildren.Num(), 1);
	EXPECT_EQ(BuiltByChildren[0]->GetClass(), LoadContentClass(TEXT("Power/Build_Mast")));
}

TEST_F(PowerHolograms, TheGunReachesAsFarAsATowerWireWhileOneIsDrawnOrSplit)
{
	AKRBuildable* const Tower = Put(TEXT("Power/Build_LineTower"), Site - FVector(3000, 0, 0));
	AKRBuildableWire* const Line = Wire(Tower, Load);
	const auto RangeOverride = [this] { return Ada.Gun->GetBuildState()->GetBuildGunRangeOverride(); };

	StartWire(Tower, 1);
	EXPECT_LT(RangeOverride(), 0);
	StartWire(Tower, 0);
	EXPECT_EQ(RangeOverride(), Line->mMaxPowerTowerLength);

	Hold(TEXT("Power/Recipe_LineTower"));
	AimAtWire(Line);
	EXPECT_LT(RangeOverride(), 0);
	Press();
	EXPECT_EQ(RangeOverride(), Line->mMaxPowerTowerLength);
}

TEST_F(PowerHolograms, APoleThatSplitsALineSlidesAlongItWhileThePlayerSnapsToGuidelines)
{
	AKRBuildableWire* const Line = Wire(Source, Load);
	Hold(MastRecipe);
	AimAtWire(Line);
	Press();
	Held()->SetSnapToGuideLines(true);
	Ada.Gun->AimAt(Site + FVector(1030, 1000, 0));
	EXPECT_TRUE(IsNear(Held()->GetActorLocation(), Site + FVector(1030, 0, 0)));

	Put(TEXT("Architecture/Build_SolidBlock"), Site + FVector(1000, 0, 0));
	Replicate();
	Ada.Gun->AimAt(Site + FVector(1030, 1000, 0));
	EXPECT_TRUE(IsNear(Held()->GetActorLocation(), Site + FVector(1000, 0, 200))) << "It stands on the grid of a floor under the line.";
}

TEST_F(PowerHolograms, OnAWallTheWireBringsABracketAndOnAConnectionNothing)
{
	Unlock({ MastRecipe });
	Unlock({ TEXT("Power/Recipe_WallBracket") });
	AKRBuildable* const Block = Put(TEXT("Architecture/Build_SolidBlock"), Site + FVector(0, 2000, 200));
	AKRWireHologram* const Hologram = StartWire(Source);

	Ada.Gun->AimAt(Site + FVector(0, 1000, 0));
	EXPECT_NE(Cast<AKRPowerPoleHologram>(Hologram->GetActiveAutomaticPoleHologram()), nullptr);
	AimAtSocket(Load);
	EXPECT_EQ(Hologram->GetActiveAutomaticPoleHologram(), nullptr);
	for (int32 Frame = 0; Frame < 2; ++Frame)
	{
		AimAtPointOf(Block, Site + FVector(0, 1600, 300), -FVector::RightVector);
	}

	const AKRBuildableWire* const Line = Build<AKRBuildableWire>();
	ASSERT_EQ(BuiltByChildren.Num(), 1);
	EXPECT_EQ(BuiltByChildren[0]->GetClass(), LoadContentClass(TEXT("Power/Build_WallBracket")));
	EXPECT_TRUE(IsNear(Line->GetConnectionLocation(1), Site + FVector(0, 1550, 300)));
}

TEST_F(PowerHolograms, ForgedWiresAreRefused)
{
	Unlock({ MastRecipe });
	UKRPowerConnectionComponent* const Hidden = GetSocket(Put(TEXT("Power/Build_Mast"), Site + FVector(0, 500, 0)));
	SetValue(Hidden, TEXT("mIsHiddenConnection"), true);
	const auto SocketOnClient = [&](const UActorComponent* Socket) { return GetSocket(OnClient(Cast<AKRBuildable>(Socket->GetOwner()))); };

	const struct
	{
		const char* Name;
		TFunction<void(AKRWireHologram&)> Forge;
		const TCHAR* Reasons;
	} Cases[] = {
		{ "honest", [](AKRWireHologram&) {}, TEXT("") },
		{ "counter 2", [](AKRWireHologram& Line) { SetValue(&Line, TEXT("mCurrentConnection"), 2); }, TEXT("malformed") },
		{ "counter -1", [](AKRWireHologram& Line) { SetValue(&Line, TEXT("mCurrentConnection"), -1); }, TEXT("malformed") },
		{ "counter 0 without an end",
			[](AKRWireHologram& Line)
			{
				Line.GetActiveAutomaticPoleHologram()->SetDisabled(true);
				Line.SetConnection(1, nullptr);
				SetValue(&Line, TEXT("mCurrentConnection"), 0);
			},
			TEXT("WireSnap") },
		{ "twice the same end", [](AKRWireHologram& Line) { Line.SetConnection(0, Line.GetConnection(1)); }, TEXT("WireSnap") },
		{ "hidden start", [&](AKRWireHologram& Line) { Line.SetConnection(0, SocketOnClient(Hidden)); }, TEXT("WireSnap") },
		{ "end on a pole that is not built", [](AKRWireHologram& Line) { Line.GetActiveAutomaticPoleHologram()->SetDisabled(true); }, TEXT("WireSnap") },
		{ "pole that is not the end", [&](AKRWireHologram& Line) { Line.SetConnection(1, SocketOnClient(GetSocket(Load))); }, TEXT("WireSnap") },
		{ "start dismantled", [&](AKRWireHologram&) { IKRDismantleInterface::Execute_Dismantle(Source); }, TEXT("WireSnap") },
	};
	for (const auto& Case : Cases)
	{
		AKRWireHologram* const Hologram = StartWire(Source);
		Ada.Gun->AimAt(Site + FVector(0, -2000, 0));
		Case.Forge(*Hologram);
		EXPECT_EQ(Judge(), Case.Reasons) << Case.Name;
		SetValue(Hologram, TEXT("mCurrentConnection"), 1);
	}
}

TEST_F(PowerHolograms, APoleSplitsALiveLineAndTheLoadKeepsItsPower)
{
	// The source is full, which must not count against the wire that replaces one of its own.
	for (int32 Index = 1; Index <= 3; ++Index)
	{
		Wire(Source, SpawnPole(Server, Site - FVector(500 * Index, 0, 0)));
	}
	AKRBuildableWire* const Line = Wire(Source, Load);
	Line->SetBuiltWithRecipe(LoadContentClass(WireRecipe));
	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund(Line, Refund, false);
	ASSERT_EQ(Refund.Num(), 1);
	Split(Line);
	AKRBuildableWire* const ClientLine = OnClient(Line);
	EXPECT_FALSE(ClientLine->GetActorEnableCollision());

	ASSERT_EQ(Judge(), TEXT(""));
	const UKRPowerConnectionComponent* const SocketOfHologram = GetSocket(Gun->GetHologram());
	const int32 PlatesLeft = Ada.Count() - PlatesFor(Held()) + Refund[0].NumItems;
	const AKRBuildablePowerPole* const Pole = Build<AKRBuildablePowerPole>();
	EXPECT_EQ(Ada.Count(), PlatesLeft);
	EXPECT_EQ(SocketOfHologram->GetCircuitID(), INDEX_NONE);
	EXPECT_EQ(BuiltByChildren.Num(), 2);
	EXPECT_EQ(GetSocket(Pole)->GetNumConnections(), 2);
	EXPECT_EQ(GetSocket(Source)->GetNumConnections(), 4);
	EXPECT_EQ(GetSocket(Load)->GetNumConnections(), 1);

	Ada.Gun->Hold(MastRecipe);
	EXPECT_TRUE(ClientLine->GetActorEnableCollision()) << "After a refusal, the wire could not be aimed at again.";
	for (int32 Frame = 0; Frame < 10; ++Frame)
	{
		Tick();
		EXPECT_TRUE(Load->HasPower());
	}
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

TEST_F(PowerHolograms, EachEndOfASplitWireChoosesItsOwnConnectionOfATower)
{
	AKRBuildable* const Tower = Put(TEXT("Power/Build_LineTower"), Site - FVector(3000, 0, 0));
	AKRBuildableWire* const Line = Wire(Tower, Load);

	Hold(MastRecipe);
	AimAtWire(Line);
	EXPECT_TRUE(Press()) << "A mast has no tower connection, and does not line up.";

	Split(Line, TEXT("Power/Recipe_LineTower"));
	const AKRBuildable* const Built = Build();
	EXPECT_EQ(GetSocket(Tower)->GetWires()[0]->GetConnection(1), GetSocket(Built, 0));
	EXPECT_EQ(GetSocket(Load)->GetWires()[0]->GetConnection(1), GetSocket(Built, 1));
}

TEST_F(PowerHolograms, ASplitThatCannotReplaceTheLineIsRefused)
{
	AKRBuildableWire* const Line = Wire(Source, Load);
	AKRBuildable* const Stranger = SpawnPole(Server, Site + FVector(0, 3000, 0));
	const auto WireIn = [this] { return CastChecked<AKRWireHologram>(Held()->FindChildHologramByName(TEXT("WireIn"))); };

	Split(Line);
	WireIn()->SetConnection(0, GetSocket(OnClient(Stranger)));
	EXPECT_EQ(Judge(), TEXT("WireSnap")) << "another far end";

	Split(Line);
	WireIn()->SetDisabled(true);
	EXPECT_EQ(Judge(), TEXT("WireSnap")) << "only one wire";

	Split(Line);
	SetValue(GetSocket(Gun->GetHologram()), TEXT("mMaxNumConnectionLinks"), 1);
	EXPECT_EQ(Judge(), TEXT("WireTooManyConnections"));

	const FConstructHologramMessage Message = Ada.Gun->MakeMessage();
	IKRDismantleInterface::Execute_Dismantle(Line);
	EXPECT_EQ(Judge(Message), TEXT("WireSnap")) << "the line has gone";
}

TEST_F(PowerHolograms, NamingAWireDoesNotSpareAPoleItsChecks)
{
	AKRBuildableWire* const Line = Wire(Source, Load);
	Hold(MastRecipe);
	AimAtWire(Line);
	Held()->SetActorLocation(Site + FVector(0, 2000, 3000));
	EXPECT_EQ(Judge(), TEXT("InvalidFloor"));
}

TEST_F(PowerHolograms, UpgradesKeepLinksPositionAndTagThroughASave)
{
	const FVector SwitchSite = Site + FVector(1500, 0, 0);
	const FVector BracketSite = Site + FVector(0, 1000, 300);
	AKRBuildableCircuitSwitch* const Switch = Put<AKRBuildableCircuitSwitch>(TEXT("Power/Build_KnifeSwitch"), SwitchSite);
	Switch->SetSwitchOn(true);
	IKRBuildingTagInterface::Execute_SetHasBuildingTag(Switch, true);
	IKRBuildingTagInterface::Execute_SetBuildingTag(Switch, TEXT("Kilns"));
	AKRBuildable* const Bracket = Put(TEXT("Power/Build_WallBracket"), BracketSite);
	AKRBuildableWire* const Line = Wire(GetSocket(Source), GetSocket(Switch, 0));
	Wire(GetSocket(Switch, 1), GetSocket(Load));
	Wire(Source, Bracket);

	const TPair<const TCHAR*, AKRBuildable*> Upgrades[] = { { TEXT("Power/Recipe_BraidedWire"), Line }, { TEXT("Power/Recipe_LoadShedder"), Switch },
		{ TEXT("Power/Recipe_CrossMast"), Source }, { TEXT("Power/Recipe_WideBracket"), Bracket } };
	for (const auto& [Recipe, Target] : Upgrades)
	{
		Hold(Recipe);
		AimAtPointOf(Target, Target->GetActorLocation());
		EXPECT_EQ(Held()->GetUpgradedActor(), OnClient(Target));
		EXPECT_FALSE(Target != Switch && Release());
		EXPECT_TRUE(Press());
		EXPECT_NE(Judge(Put(TEXT("Power/Build_Pylon"), Target->GetActorLocation() - FVector(0, 4000, 0))).Find(TEXT("InvalidPlacement")), INDEX_NONE);

		// The place comes from the target.
		Held()->SetActorLocation(Site + FVector(0, 0, 9000));
		EXPECT_TRUE(IsNear(Build(Target)->GetActorLocation(), Target->GetActorLocation()));
	}
	Advance(1.0);

	FTestWorld& Loaded = Restart(Server);
	Tick();
	AKRBuildableCircuitSwitch* const Shedder = FindBuildingAt<AKRBuildableCircuitSwitch>(Loaded, SwitchSite);
	EXPECT_EQ(Shedder->GetClass(), LoadContentClass(TEXT("Power/Build_LoadShedder")));
	EXPECT_TRUE(Shedder->IsSwitchOn());
	EXPECT_EQ(IKRBuildingTagInterface::Execute_GetBuildingTag(Shedder), TEXT("Kilns"));
	EXPECT_EQ(GetSocket(Shedder, 0)->GetWires()[0]->GetClass(), LoadContentClass(TEXT("Power/Build_BraidedWire")));
	EXPECT_EQ(GetSocket(Shedder, 1)->GetNumConnections(), 1);
	EXPECT_EQ(GetSocket(FindStanding(Loaded, TEXT("Power/Build_CrossMast"))[0])->GetNumConnections(), 2);
	EXPECT_EQ(GetSocket(FindStanding(Loaded, TEXT("Power/Build_WideBracket"))[0])->GetNumConnections(), 1);
	EXPECT_TRUE(NetworksMatchConnections(Loaded));
}

TEST_F(PowerHolograms, AWireThatLosesItsUpgradeTargetStartsAfresh)
{
	AKRBuildableWire* const Line = Wire(Source, Load);
	AKRWireHologram* const Hologram = Hold<AKRWireHologram>(TEXT("Power/Recipe_BraidedWire"));
	AimAtWire(Line);
	Ada.Gun->AimAt(Site + FVector(0, 0, 5000));
	EXPECT_EQ(Hologram->GetConnection(1), nullptr);
	const UStaticMeshComponent* const Segment = Hologram->GetWireInstances()[0].WireMesh;
	EXPECT_TRUE(Segment->bHiddenInGame);

	AimAtSocket(Load);
	Press();
	Ada.Gun->AimAt(Site + FVector(3000, 2000, 0));
	EXPECT_FALSE(Segment->bHiddenInGame);
	EXPECT_TRUE(IsNear(Segment->GetComponentLocation(), Site + FVector(3000, 1000, 300)));
}
