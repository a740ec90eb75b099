/*
 * Drives the dismantle state of the build gun through complete requests: buildings are put on
 * numbered spots, a worker aims or sweeps over them and holds fire, and the checks read the spots,
 * the goods carried and the crates. Hire brings in a client, whose gun has to ask the server,
 * while PlayAlone gives a worker who acts in the server's own world. FGoods counts clay first and
 * tin plate second; a plinth or an adobe bollard is worth { 2, 0 } and a tin bollard { 0, 4 }. A
 * client's preview is answered by the server, so time has to pass before it is read.
 */
#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRDismantleModeDescriptor.h"
#include "Character/KRHealthComponent.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "FindActor.h"
#include "InputMappingContext.h"
#include "Player/KRPlayerController.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "Probes.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "SetValue.h"
#include "UI/KRInteractWidget.h"
#include "YardFixture.h"

namespace
{
	class Dismantling : public FYardFixture
	{
	protected:
		AProbeBuilding* PutProbe(int32 SpotIndex)
		{
			return SpawnBuilding<AProbeBuilding>(*Server, AProbeBuilding::StaticClass(), FTransform(Spot(SpotIndex)),
				[](AProbeBuilding& Probe) { Probe.SetBuiltWithRecipe(ArchitectureRecipe(TEXT("AdobeBollard"))); });
		}

		/** Places a blueprint of two lightweight plinths and a bollard on the first three spots. It costs 6 clay. */
		void PutBlueprint()
		{
			// Deferred spawning lets the bounds be set before the proxy begins play.
			AKRBlueprintProxy* const Proxy = (*Server)->SpawnActorDeferred<AKRBlueprintProxy>(AKRBlueprintProxy::StaticClass(), FTransform(Spot(1)));
			SetValue(Proxy, TEXT("mLocalBounds"), FBox(FVector(-500, -600, 0), FVector(300, 500, 100)));
			Proxy->FinishSpawning(FTransform(Spot(1)));
			int32 Index = 0;
			for (const TCHAR* const Name : { TEXT("AdobePlinth"), TEXT("AdobePlinth"), TEXT("AdobeBollard") })
			{
				// On a fresh server the plinths get the instance indices 0 and 1, by which a later
				// test names them.
				BuildLightweight(*Server, Name, Spot(Index++), [Proxy](AKRBuildable& Building) { Building.SetBlueprintProxy(Proxy); });
			}
		}

		/** Unlocks the blueprint mode, with a bollard in the part of the designer. */
		void UnlockBlueprintMode() { ChangeDefaults<UKRBlueprintSettings>()->mBlueprintDesignerRecipeClass = ArchitectureRecipe(TEXT("TinBollard")); }

		static FDismantleLightweightBundle Plinths(TArray<int32> Indices) { return { ArchitectureClass(TEXT("AdobePlinth")), MoveTemp(Indices) }; }
		static FGoods Preview(const FWorker& Worker) { return FGoods::Of(Worker.Dismantler().GetPeekDismantleRefund()); }
		static int32 NumPending(const FWorker& Worker) { return Worker.Dismantler().GetNumPendingDismantleActors(false); }
	};

	// Counts actors of exactly this class and not of its subclasses, so a count before and after
	// shows whether a helper actor was left behind.
	int32 CountPlainActors(UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<AActor> It(World); It; ++It)
		{
			Num += It->GetClass() == AActor::StaticClass();
		}
		return Num;
	}
}

TEST_F(Dismantling, AClientDismantlesWhatHeAimsAtByHoldingFire)
{
	FWorker& Ada = Hire();
	Put(TEXT("TinBollard"), 0);
	Put(TEXT("AdobePlinth"), 1);

	Aim(Ada, 0);
	Advance(0.3);
	EXPECT_EQ(Ada.OutlineOf(Ada.Dismantler().GetSelectedActor()), EOutlineColor::OC_DISMANTLE);
	EXPECT_EQ(Ada.Dismantler().GetSelectedActorDisplayName().ToString(), TEXT("Tin Bollard"));
	EXPECT_EQ(Preview(Ada), (FGoods{ 0, 4 }));
	// Holding fire for 0.3 seconds is too short, and the 0.6 seconds below are enough.
	Fire(Ada, 0.3);
	EXPECT_NE(OnSpot(0), TEXT("")) << "The key was released too early.";

	// The selection stands still while the key is held.
	Ada.Keys.Press(EKeys::LeftMouseButton);
	Advance(0.1);
	Aim(Ada, 1);
	Advance(0.5);
	Ada.Keys.Release(EKeys::LeftMouseButton);
	Advance(0.2);
	// Spot 0 falls although the crosshair was on spot 1 when the hold ran out.
	EXPECT_EQ(OnSpot(0), TEXT(""));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 4 }));
	EXPECT_EQ(AKRStatisticsSubsystem::Get(Server->Get())->Stat_GetNumActorsBuilt_TotalDismantled(ArchitectureClass(TEXT("TinBollard"))), 1);

	EXPECT_EQ(Preview(Ada), (FGoods{ 2, 0 }));
	FireToDismantle(Ada);
	EXPECT_EQ(Describe(Ada.World, 1), TEXT(""));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 2, 4 }));
	EXPECT_EQ(Preview(Ada), FGoods());
}

TEST_F(Dismantling, AGaugeStandsForItsPipeline)
{
	FWorker& Ada = Hire();
	SpawnPipe(*Server, FVector(1000, -200, 200), FVector(1000, 1400, 200));
	Advance(1.0);
	AKRBuildablePipeline* const Pipe = FindActor<AKRBuildablePipeline>(Ada.World);
	ASSERT_TRUE(Pipe && Pipe->GetFlowIndicator());
	Pipe->SetActorEnableCollision(false); // The pipe hides the gauge from where she stands.
	LookAt(Ada, Pipe->GetFlowIndicator()->GetActorLocation());
	Ada.Gun().GotoDismantleState();
	Advance(0.3);
	ASSERT_EQ(Ada.Gun().GetHitResult().GetActor(), Pipe->GetFlowIndicator());
	EXPECT_EQ(Ada.Dismantler().GetSelectedActor(), Pipe);
	FireToDismantle(Ada);
	Advance(1.0);
	for (const AKRBuildable* const Building : TActorRange<AKRBuildable>(*Server))
	{
		EXPECT_TRUE(Building->GetIsDismantled()) << TCHAR_TO_UTF8(*Building->GetName());
	}
}

TEST_F(Dismantling, ASweepAddsUpToTheLimitAndOneThatStartsOnAPendingActorRemoves)
{
	SetValue(ChangeDefaults<UKRDismantleModeDescriptor>(LoadContentClass(TEXT("BuildGun/DismantleMode_Default"))), TEXT("mMultiDismantleLimit"), 3);
	FWorker& Ada = Hire();
	for (int32 Index = 0; Index < 5; ++Index)
	{
		// Plinths stand on the even spots 0, 2 and 4, tin bollards on 1 and 3.
		Put(Index % 2 ? TEXT("TinBollard") : TEXT("AdobePlinth"), Index);
	}

	// Spots 0 to 2 fill the list and spot 3 is only selected: { 2, 0 } + { 0, 4 } + { 2, 0 } + {
	// 0, 4 } = { 4, 8 }.
	Sweep(Ada, { 0, 1, 2, 3 });
	EXPECT_EQ(NumPending(Ada), 3);
	EXPECT_EQ(Preview(Ada), (FGoods{ 4, 8 })) << "The preview has the pending actors and the selected one.";

	// Spot 1 is pending, so this sweep removes: 1 and 0 go, 4 was not in the list, and 2 stays.
	Sweep(Ada, { 1, 4, 0 });
	EXPECT_EQ(NumPending(Ada), 1);
	EXPECT_EQ(Ada.OutlineOf(FindBuildableAt(Ada.World, Spot(1))), EOutlineColor::OC_NONE);

	// Spot 3 is not pending, so this one adds 3 and 4 to 2. The list is then full, and spot 0
	// stays out though the crosshair ends on it.
	Sweep(Ada, { 3, 4, 0 });
	FireToDismantle(Ada);
	for (int32 Index = 0; Index < 5; ++Index)
	{
		EXPECT_EQ(OnSpot(Index).IsEmpty(), Index >= 2) << "A full list goes without the selected actor. Spot " << Index;
	}
	EXPECT_EQ(Ada.Carried(), (FGoods{ 4, 4 }));
}

TEST_F(Dismantling, TheFilterKeyTogglesTheClassUnderTheCrosshair)
{
	FWorker& Ada = Hire();
	Put(TEXT("TinBollard"), 0);
	Put(TEXT("AdobeBollard"), 1);
	Put(TEXT("TinBollard"), 2);

	Aim(Ada, 0);
	Ada.Keys.Tap(EKeys::F);
	Sweep(Ada, { 0, 1, 2 });
	EXPECT_EQ(Preview(Ada), (FGoods{ 0, 8 }));

	// The crosshair still rests on the tin bollard of spot 2, so the same key clears the filter,
	// and the adobe bollard then adds 2 clay.
	Ada.Keys.Tap(EKeys::F);
	Sweep(Ada, { 1 });
	EXPECT_EQ(Preview(Ada), (FGoods{ 2, 8 }));
}

TEST_F(Dismantling, APendingInstanceThatSomebodyElseRemovesDoesNotTurnIntoAnother)
{
	FWorker& Ada = Hire();
	Put(TEXT("AdobePlinth"), 0);
	Sweep(Ada, { 0 });
	// Aiming at a lightweight instance yields a temporary actor that stands for it. The pointer is
	// kept to recognize this actor when the pool hands it out again.
	AActor* const Temporary = Ada.Dismantler().GetSelectedActor();
	AimAtSky(Ada);
	LightweightsOf(*Server).RemoveByInstanceIndex(ArchitectureClass(TEXT("AdobePlinth")), 0);
	Advance(0.3);

	// The pool hands the pending actor out again, for one of these.
	constexpr int32 NumOthers = 100;
	for (int32 Index = 1; Index <= NumOthers; ++Index)
	{
		BuildLightweight(*Server, TEXT("AdobePlinth"), FVector(9000, 300 * Index, 0));
	}
	Advance(1.0);
	// Instance 0 was removed, so the new ones are counted from 1. Spawning their temporaries on
	// the client makes the pool reuse its actors.
	for (int32 Index = 1; Index <= NumOthers; ++Index)
	{
		FLightweightBuildableInstanceRef Other;
		Other.Initialize(&LightweightsOf(Ada.World), ArchitectureClass(TEXT("AdobePlinth")), Index);
		Other.SpawnTemporaryBuildable();
	}
	// Shows that the old actor now stands for another plinth. Otherwise the shot below would prove
	// nothing.
	ASSERT_NE(CastChecked<AKRBuildable>(Temporary)->GetLightweightRuntimeIndex(), INDEX_NONE);

	Ada.Dismantler().PrimaryFire();
	Advance(0.3);
	EXPECT_EQ(Ada.Carried(), FGoods());
}

TEST_F(Dismantling, ASelectedInstanceThatIsRemovedDuringTheDelayDoesNotTurnIntoAnother)
{
	FWorker& Ada = PlayAlone();
	Put(TEXT("AdobePlinth"), 0);
	TArray<FLightweightBuildableInstanceRef> Others;
	for (int32 Index = 1; Index <= 100; ++Index)
	{
		Others.Add(BuildLightweight(*Server, TEXT("AdobePlinth"), FVector(9000, 300 * Index, 0)));
	}
	Aim(Ada, 0);
	const AKRBuildable* const Temporary = CastChecked<AKRBuildable>(Ada.Dismantler().GetSelectedActor());
	Ada.Keys.Press(EKeys::LeftMouseButton);
	// Just short of the hold time, so the request has not gone out yet.
	Advance(0.45);

	LightweightsOf(*Server).RemoveByInstanceIndex(ArchitectureClass(TEXT("AdobePlinth")), 0);
	for (FLightweightBuildableInstanceRef& Other : Others)
	{
		// No tick lies between the removal and this loop, so the gun meets the same actor again,
		// but with another instance behind it.
		Other.SpawnTemporaryBuildable();
	}
	ASSERT_GT(Temporary->GetLightweightRuntimeIndex(), 0);
	Tick();
	EXPECT_EQ(Ada.Gun().GetCurrentBuildGunDelayPercentage(), 0.f);
	Advance(0.5);
	EXPECT_EQ(Ada.Carried(), FGoods());
}

TEST_F(Dismantling, SecondaryFireCancelsTheDelayAndThePreviewComesBack)
{
	FWorker& Ada = Hire();
	Put(TEXT("TinBollard"), 0);
	Aim(Ada, 0);
	Ada.Keys.Press(EKeys::LeftMouseButton);
	Advance(0.2);
	Ada.Gun().OnSecondaryFirePressed();
	// The key stays down for more than a second in all, so without the cancellation the bollard
	// would have fallen.
	Advance(1.0);
	Ada.Keys.Release(EKeys::LeftMouseButton);
	EXPECT_NE(OnSpot(0), TEXT(""));

	// The server forgets its answer and finds it again within one frame, so nothing replicates.
	Ada.Gun().OnSecondaryFirePressed();
	Advance(0.5);
	// The goods are the same as before, so the preview must not wait for a changed value to
	// arrive.
	EXPECT_EQ(Preview(Ada), (FGoods{ 0, 4 }));
}

TEST_F(Dismantling, ASweepEndsIfItsKeyIsReleasedUnderAWidget)
{
	FWorker& Ada = Hire();
	UKRInteractWidget* const Widget = NewObject<UKRInteractWidget>(Ada.World.Get());
	Widget->mDisableBuildGunActions = true;
	Ada.Keys.Press(EKeys::LeftControl);
	Advance(0.1);
	Ada.Character->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Widget, true);
	// The key comes up while the widget disables the gun's actions, so the sweep has to end
	// without the usual release.
	Ada.Keys.Release(EKeys::LeftControl);
	Advance(0.1);
	Ada.Character->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Widget, false);
	Advance(0.1);
	EXPECT_FALSE(Ada.Dismantler().IsMultiDismantleActive());
}

TEST_F(Dismantling, TheSelectionAndItsChildrenAreAskedForTheirDisqualifiers)
{
	FWorker& Ada = PlayAlone();
	AProbeBuilding* const Child = PutProbe(4);
	PutProbe(0)->Parts = { Child };
	Child->Dependencies = { PutProbe(2) };
	const auto NumDisqualifiers = [&Ada]
	{
		TArray<TSubclassOf<UKRConstructDisqualifier>> Disqualifiers;
		Ada.Dismantler().GetDismantleDisqualifiers(Disqualifiers);
		return Disqualifiers.Num();
	};

	Sweep(Ada, { 0 });
	EXPECT_EQ(NumDisqualifiers(), 1) << "The actor is both pending and selected, and its child is asked once.";
	Aim(Ada, 2);
	// The child depends on the probe on spot 2. With that one selected as well, the dependency is
	// part of the request and the objection is gone.
	EXPECT_EQ(NumDisqualifiers(), 0);
}

TEST_F(Dismantling, ARequestOfAPlayerWhoHasDiedIsRefusedAndHisNextBodyStartsClean)
{
	FWorker& Ada = Hire();
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("TinBollard"), 1);
	Sweep(Ada, { 0, 1 });
	const UInputMappingContext* const Context = Ada.Dismantler().mMappingContext;

	// Nothing ticks between the shot and the death, so the request reaches the server when the
	// player is already dead.
	Ada.Dismantler().PrimaryFire();
	Ada.ServerCharacter->GetHealthComponent()->Kill();
	Advance(1.0);
	EXPECT_FALSE(OnSpot(0).IsEmpty() || OnSpot(1).IsEmpty());
	EXPECT_EQ(Ada.Carried() + InCrates(), FGoods());
	EXPECT_FALSE(FindBuildableAt(Ada.World, Spot(1))->IsAboutToBeDismantled());

	ASSERT_TRUE(Ada.Respawn());
	EXPECT_FALSE(Ada.Keys.GetSubsystem().HasMappingContext(Context));
	// Temporaries are not given back at once, so both worlds get up to ten seconds.
	EXPECT_TRUE(AdvanceUntil([&] { return LightweightsOf(Ada.World).GetNumTemporaries() + LightweightsOf(*Server).GetNumTemporaries() == 0; }, 10.0));
}

TEST_F(Dismantling, ARefusedBuildingCanBeSelectedAgainAndTheOthersFall)
{
	FWorker& Ada = Hire();
	AProbeBuilding* const Stubborn = PutProbe(0);
	Stubborn->bRefuses = true;
	Put(TEXT("TinBollard"), 1);
	Sweep(Ada, { 1, 0 });

	// The delay keeps the answer away long enough to look at the gun while it waits.
	NetSockets::SetLocalConditions({ .Delay = 0.3 });
	Fire(Ada, 0.6);
	EXPECT_EQ(Ada.Dismantler().GetSelectedActor(), nullptr) << "The request is still under way.";
	Advance(1.0);
	EXPECT_EQ(Ada.Dismantler().GetSelectedActor(), FindBuildableAt(Ada.World, Spot(0)));
	EXPECT_FALSE(Stubborn->IsAboutToBeDismantled());
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 4 }));
}

TEST_F(Dismantling, ChildrenJoinTheRequestAndDependenciesFallFirst)
{
	// The request names 0 and 1; children bring in 2 and then 3, and 0 is not added again though 2
	// names it, which gives 0, 1, 2, 3. Sorted, 0 waits for 3, so the order is 1, 2, 3, 0. In the
	// cycle 0 and 3 wait for each other, so 1 and 2 fall first and these two follow in the order
	// of the list.
	const struct
	{
		const TCHAR* Sort;
		bool bCycle;
		std::vector<int32> Order;
	} Cases[] = { { TEXT("1"), false, { 1, 2, 3, 0 } }, { TEXT("0"), false, { 0, 1, 2, 3 } }, { TEXT("1"), true, { 1, 2, 0, 3 } } };

	FWorker& Ada = PlayAlone();
	for (const auto& Case : Cases)
	{
		SetConsoleVariable(TEXT("KR.DismantleTopologicalSort"), Case.Sort);
		const TArray<AProbeBuilding*> Probes = { PutProbe(0), PutProbe(1), PutProbe(2), PutProbe(3) };
		Probes[0]->Parts = { Probes[1], Probes[2] };
		Probes[2]->Parts = { Probes[3], Probes[0] };
		Probes[0]->Dependencies = { Probes[3] };
		Probes[3]->Dependencies = { Case.bCycle ? Probes[0] : nullptr };

		std::vector<int32> Order;
		for (int32 Index = 0; Index < Probes.Num(); ++Index)
		{
			Probes[Index]->OnDismantle = [&, Index]
			{
				Order.push_back(Index);
				// Each probe must be marked before the first one falls, not one by one along the
				// way.
				EXPECT_FALSE(Probes.ContainsByPredicate([](const AProbeBuilding* Probe) { return !Probe->IsAboutToBeDismantled(); }));
			};
		}
		// Ada plays on the server, so the call has run to its end when the order is compared.
		Ada.Dismantler().Server_DismantleActors({ Probes[0], Probes[1] }, {});
		EXPECT_EQ(Order, Case.Order);
		EXPECT_EQ(NumPending(Ada), 0);
	}
}

TEST_F(Dismantling, AWireIsRefundedOnceWhetherItIsAimedAtOrFallsWithBothItsEnds)
{
	FWorker& Ada = Hire();
	const TArray<AKRBuildable*> Poles = { SpawnPole(*Server, Spot(0)), SpawnPole(*Server, Spot(1)) };
	const auto Connect = [&]
	{
		AKRBuildableWire* const Line = Wire(Poles[0], Poles[1]);
		Line->SetBuiltWithRecipe(ArchitectureRecipe(TEXT("TinBollard")));
		return Line;
	};

	const AKRBuildableWire* const First = Connect();
	Advance(0.3);
	LookAt(Ada, (GetSocket(Poles[0])->GetComponentLocation() + GetSocket(Poles[1])->GetComponentLocation()) / 2);
	FireToDismantle(Ada);
	EXPECT_TRUE(First->GetIsDismantled());
	const FGoods OneWire = Ada.Carried();
	EXPECT_GT(OneWire.TinPlate, 0);

	// Poles without a recipe refund nothing, so what is added below comes from the wire alone.
	Poles[0]->SetBuiltWithRecipe(nullptr);
	Poles[1]->SetBuiltWithRecipe(nullptr);
	// The wire is named by itself and would also fall with each of its poles: three reasons, one
	// refund.
	FWorker::DismantlerOf(Ada.ServerGun()).Server_DismantleActors({ Poles[0], Connect(), Poles[1] }, {});
	EXPECT_EQ(Ada.Carried(), OneWire + OneWire);
}

TEST_F(Dismantling, TwoClientsWithFullInventoriesGetOneRefundBetweenThemInACrate)
{
	FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	Ada.FillInventory();
	Bob.FillInventory();
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("TinBollard"), 1);
	Put(TEXT("AdobePlinth"), 6);

	for (const TArray<int32>& Spots : { TArray<int32>{ 0, 1 }, TArray<int32>{ 6 } })
	{
		Sweep(Ada, Spots);
		Sweep(Bob, Spots);
		ASSERT_EQ(NumPending(Ada) + NumPending(Bob), 2 * Spots.Num());
		// Bob holds the key during Ada's whole shot, so both requests go out close together.
		Bob.Keys.Press(EKeys::LeftMouseButton);
		FireToDismantle(Ada);
		Bob.Keys.Release(EKeys::LeftMouseButton);
	}

	EXPECT_EQ(Ada.Carried() + Bob.Carried(), FGoods());
	EXPECT_EQ(InCrates(), (FGoods{ 4, 4 }));
	for (TActorIterator<AKRCrate> It(*Server); It; ++It)
	{
		const bool bHasBollard = FGoods::Of(*It->GetInventory()).TinPlate > 0;
		EXPECT_LT(FVector::Dist2D(It->GetActorLocation(), Spot(bHasBollard ? 1 : 6)), 400.0);
	}
}

TEST_F(Dismantling, AForgedRequestGetsEachRealThingOnceAndNothingElse)
{
	FWorker& Ada = Hire();
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("AdobePlinth"), 1);
	Put(TEXT("TinBollard"), 2);
	Advance(0.5);

	AActor* const Bollard = FindBuildableAt(Ada.World, Spot(2));
	AKRBuildable* const Defaults = ArchitectureClass(TEXT("TinBollard"))->GetDefaultObject<AKRBuildable>();
	const TArray<AActor*> Actors = { nullptr, Bollard, Ada.Character, Defaults, Bollard, &Ada.Gun() };
	// Only index 0 is a real plinth here: it comes three times, beside indices out of range and a
	// bundle without a class. Index 1 is paired with the class of the bollard, so the plinth on
	// spot 1 must stay.
	const TArray<FDismantleLightweightBundle> Bundles = { Plinths({ 0, 0, -1, MAX_int32 }), { nullptr, { 0 } }, Plinths({ 0 }),
		{ Defaults->GetClass(), { 1 } } };
	Ada.Dismantler().Server_PeekAtDismantleRefund(Actors, false);
	Ada.Dismantler().Server_DismantleActors(Actors, Bundles);
	Advance(0.3);
	FWorker::DismantlerOf(Ada.ServerGun()).Server_DismantleActors({ Defaults }, Bundles);

	EXPECT_EQ(Ada.Carried(), (FGoods{ 2, 4 }));
	EXPECT_NE(OnSpot(1), TEXT(""));
	EXPECT_FALSE(Defaults->IsAboutToBeDismantled());
}

TEST_F(Dismantling, NothingIsRefundedToAPlayerWhoBuildsForFreeAndNothingFallsWithoutAPlayer)
{
	FWorker& Ada = PlayAlone();
	Put(TEXT("AdobePlinth"), 0);
	AKRBuildable* const Bollard = Put(TEXT("TinBollard"), 1);

	// Without an instigator there is no player to give the refund to, so the whole request is
	// refused.
	Ada.Gun().SetInstigator(nullptr);
	Ada.Dismantler().Server_DismantleActors({ Bollard }, { Plinths({ 0 }) });
	EXPECT_FALSE(OnSpot(0).IsEmpty() || OnSpot(1).IsEmpty());

	Ada.Gun().SetInstigator(Ada.Character);
	Ada.Character->GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	Ada.Dismantler().Server_DismantleActors({ Bollard }, { Plinths({ 0 }) });
	EXPECT_EQ(OnSpot(0) + OnSpot(1), TEXT(""));
	EXPECT_EQ(Ada.Carried(), FGoods());
}

TEST_F(Dismantling, ARequestThatFindsTheGunPutAwayIsRefusedAndCanBeRepeated)
{
	FWorker& Ada = Hire();
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("TinBollard"), 1);
	Sweep(Ada, { 1 });
	Aim(Ada, 0);

	Ada.Dismantler().PrimaryFire();
	// Runs before the request can arrive, so the server finds no gun in use.
	Ada.ServerCharacter->UnequipBuildGun();
	Advance(5.0);
	EXPECT_FALSE(OnSpot(0).IsEmpty() || OnSpot(1).IsEmpty());

	Ada.Keys.Tap(EKeys::X);
	Advance(0.5);
	Sweep(Ada, { 0, 1 });
	FireToDismantle(Ada);
	EXPECT_EQ(Ada.Carried(), (FGoods{ 2, 4 }));
}

TEST_F(Dismantling, TheBlueprintModeTakesAWholeBlueprintOnAClientAndOnAHost)
{
	UnlockBlueprintMode();
	for (const bool bIsClient : { true, false })
	{
		SCOPED_TRACE(bIsClient ? "client" : "host");
		FWorker& Ada = bIsClient ? Hire() : PlayAlone();
		PutBlueprint();
		Put(TEXT("TinBollard"), 4);
		Advance(2.5);
		const AKRBlueprintProxy* const Proxy = FindActor<AKRBlueprintProxy>(Ada.World);
		const auto HasBox = [Proxy] { return Proxy->FindComponentByClass<UStaticMeshComponent>() != nullptr; };

		// Two modes take turns here: the first step enters the blueprint mode, the second leaves
		// it and the third enters it again.
		Ada.Gun().CycleBuildMode(1);
		Advance(0.2);
		EXPECT_TRUE(HasBox());
		Ada.Gun().CycleBuildMode(1);
		Advance(0.2);
		EXPECT_FALSE(HasBox());
		Ada.Gun().CycleBuildMode(1);

		Aim(Ada, 4);
		EXPECT_EQ(Ada.Dismantler().GetSelectedActor(), nullptr);
		Sweep(Ada, { 2, 0 });
		EXPECT_EQ(NumPending(Ada), 0) << "The mode has no limit, so no sweep adds.";
		EXPECT_EQ(Ada.Dismantler().GetSelectedActor(), Proxy);
		EXPECT_EQ(Preview(Ada), (FGoods{ 6, 0 }));

		FireToDismantle(Ada);
		Advance(1.0);
		EXPECT_EQ(OnSpot(0) + OnSpot(1) + OnSpot(2), TEXT(""));
		EXPECT_EQ(Ada.Carried(), (FGoods{ 6, 0 }));
		EXPECT_EQ(FindActor<AKRBlueprintProxy>(*Server), nullptr);
	}
}

TEST_F(Dismantling, InstancesThatAreNamedAndAlsoHoveredAsPartOfABlueprintAreRefundedOnce)
{
	FWorker& Ada = PlayAlone();
	PutBlueprint();
	AKRBlueprintProxy* const Proxy = FindActor<AKRBlueprintProxy>(*Server);
	// Hovering reaches the plinths through their blueprint, while the request below names them by
	// index as well. Counted once, 2 + 2 for the plinths and 2 for the bollard make 6.
	LightweightsOf(*Server).BlueprintProxyHoveredForDismantle(Proxy);
	Ada.Dismantler().Server_DismantleActors({ Proxy }, { Plinths({ 0, 1 }) });
	EXPECT_EQ(Ada.Carried(), (FGoods{ 6, 0 }));
}

TEST_F(Dismantling, LeavingTheStateRemovesAllThatItMade)
{
	FWorker& Ada = Hire();
	Ada.Gun().GotoMenuState();
	PutBlueprint();
	Advance(0.3);
	// Counted in the menu state, with the blueprint already in place, so that a difference at the
	// end stems from the dismantle state.
	const int32 NumPlainActors = CountPlainActors(Ada.World) + CountPlainActors(*Server);

	Ada.Gun().GotoDismantleState();
	Sweep(Ada, { 0, 2 });
	Ada.Keys.Tap(EKeys::F);
	// The key stays down while the state ends, so there are pending actors, a selection, a filter
	// and a running sweep to clear at once.
	Ada.Keys.Press(EKeys::LeftControl);
	Advance(0.1);
	Ada.Gun().GotoMenuState();
	Advance(0.3);

	EXPECT_EQ(NumPending(Ada), 0);
	EXPECT_FALSE(Ada.Dismantler().IsMultiDismantleActive());
	EXPECT_EQ(Ada.Dismantler().GetCurrentDismantleClassFilter().Get(), nullptr);
	EXPECT_EQ(Ada.OutlineOf(FindBuildableAt(Ada.World, Spot(2))), EOutlineColor::OC_NONE);
	EXPECT_EQ(Ada.Gun().FindComponentByClass<USphereComponent>(), nullptr);
	EXPECT_FALSE(Ada.Keys.GetSubsystem().HasMappingContext(Ada.Dismantler().mMappingContext));
	EXPECT_EQ(CountPlainActors(Ada.World) + CountPlainActors(*Server), NumPlainActors);
	EXPECT_TRUE(AdvanceUntil([&] { return LightweightsOf(Ada.World).GetNumTemporaries() == 0; }, 10.0));
}
