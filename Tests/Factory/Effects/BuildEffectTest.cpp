/*
 * Follows buildings through the effects that materialise and dissolve them, on a server and often
 * on a client too. The helpers build one of each kind: two that share an effect actor, one with an
 * actor of its own, one whose effect is a component on the building, and a lightweight, which is
 * an instance entry without an actor. A typical test builds, advances into the middle of the
 * effect, checks that the real meshes are hidden, then advances by EffectSeconds and expects
 * everything shown and no effect object left. Other tests stop, save, repaint or dismantle midway.
 */
#include "Belts.h"
#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildablePipeline.h"
#include "EffectFixture.h"
#include "Factory/KRBuildEffectSettings.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "HAL/FileManager.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "PowerGrid.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"

namespace
{
	// The spots are 1000 apart along X and serve as keys, because the tests find a building again
	// by its location. A second building of the same kind is therefore moved aside along Y.
	const FVector PillarAt(0.0, 0.0, 0.0);
	const FVector BeamAt(1000.0, 0.0, 0.0);
	const FVector SoloAt(2000.0, 0.0, 0.0);
	const FVector LegacyAt(3000.0, 0.0, 0.0);
	const FVector SlabAt(4000.0, 0.0, 0.0);

	// An empty list counts as shown, so a building without lightweight instances passes this
	// check.
	bool AreShown(const TArray<FInstanceHandle*>& Handles)
	{
		return !Handles.ContainsByPredicate([](const FInstanceHandle* Handle) { return Handle->IsHidden(); });
	}

	bool IsShown(const AKRBuildable* Building)
	{
		const UKRColoredInstanceMeshProxy* const Mesh = Building->FindComponentByClass<UKRColoredInstanceMeshProxy>();
		// A mesh proxy must have its instance back, since during an effect the proxy can be
		// visible as a component and yet not be instanced. A building without a proxy is judged by
		// the other conditions alone.
		return !Building->IsHidden() && !Building->IsPlayingBuildEffect() && (!Mesh || Mesh->IsInstanced())
			&& AreShown(Building->GetLightweightInstanceHandles());
	}

	// False means either hidden or missing. A test that wants to tell them apart has to look for
	// the lightweight first.
	bool IsSlabShown(UWorld* World, int32 Index = 0)
	{
		const FRuntimeBuildableInstanceData* const Lightweight = LightweightsOf(World).FindValidLightweight(ArchitectureClass(TEXT("Slab")), Index);
		return Lightweight && AreShown(Lightweight->InstanceHandles);
	}

	/** Returns the meshes that stand in for dismantled lightweights. */
	TArray<UStaticMeshComponent*> GetDissolvingMeshes(UWorld* World)
	{
		TArray<UStaticMeshComponent*> Meshes;
		// The effects of dismantled lightweights are components of the lightweight subsystem
		// itself, as there is no building left to hold them.
		for (const UKRMaterialEffectComponent* const Effect : TInlineComponentArray<UKRMaterialEffectComponent*>(&LightweightsOf(World)))
		{
			for (UMeshComponent* const Mesh : Effect->GetMeshes())
			{
				Meshes.Add(CastChecked<UStaticMeshComponent>(Mesh));
			}
		}
		return Meshes;
	}
}

class BuildEffect : public FEffectFixture
{
public:
	static void SetUpTestSuite() { FPackageName::RegisterMountPoint(TEXT("/EffectTests/"), FPaths::ProjectDir() + TEXT("Tests/Factory/Effects/Content/")); }

	static void BuildOneOfEach(UWorld* World)
	{
		Build(World, TEXT("Pillar"), PillarAt);
		// The client test relies on this length: 800 has to arrive there as a Z scale of 2.
		Build<AKRBuildableBeam>(World, TEXT("Beam"), BeamAt, [](AKRBuildableBeam& Beam) { Beam.SetLength(800.f); });
		Build(World, TEXT("Stilthouse"), SoloAt);
		Build(World, TEXT("Outhouse"), LegacyAt);
		BuildLightweightWithEffect(World, TEXT("Slab"), SlabAt);
	}

	// ASSERT_TRUE returns only from this helper, so a caller goes on after a missing building,
	// with the failure recorded.
	static void ExpectAllShownAndNothingLeft(UWorld* World)
	{
		for (const FVector& Location : { PillarAt, BeamAt, SoloAt, LegacyAt })
		{
			const AKRBuildable* const Building = FindBuildingAt(World, Location);
			ASSERT_TRUE(Building) << Location.X;
			EXPECT_TRUE(IsShown(Building)) << Location.X;
			// A finished effect must also let go of the building: a leftover instigator, actor or
			// component would make it look as if it were still being built.
			EXPECT_FALSE(Building->GetBuildEffectInstigator() || Building->GetBuildEffectActor() || Building->GetActiveBuildEffect()) << Location.X;
			EXPECT_FALSE(Building->FindComponentByClass<UKRMaterialEffectComponent>()) << Location.X;
		}
		EXPECT_TRUE(IsSlabShown(World));
		EXPECT_TRUE(GetEffectActors(World).IsEmpty());
	}

	/** Spawns a building as a blueprint does, and hands it to the blueprint's effect actor. */
	static AKRBuildable* BuildFromBlueprint(AKRBuildEffectActor* Effect, UClass* Class, UClass* Recipe, const FVector& Location)
	{
		AKRBuildable* const Building = SpawnBuildable(Effect->GetWorld(), Class, FTransform(Location),
			[Recipe](AKRBuildable& New)
			{
				New.SetBuiltWithRecipe(Recipe);
				New.PostSerializedFromBlueprint();
				// Keeps BeginPlay back when spawning finishes. A caller that wants the building to
				// begin play calls DeferredBeginPlay afterwards, as the tests do for the pillar
				// but not for the slabs.
				New.bDeferBeginPlay = true;
			});
		EXPECT_TRUE(Building->HandleBlueprintSpawnedBuildEffect(Effect));
		return Building;
	}

	// Skin may be null for a building without one. The override colour is filled in for each
	// swatch, so a swatch that takes its colour from a slot must come out the same despite it.
	static void Customize(AKRBuildable& Building, const TCHAR* Swatch, const TCHAR* Skin)
	{
		FFactoryCustomizationData Look;
		Look.SwatchDesc = LoadContentClass(FString(TEXT("Customization/")) + Swatch);
		Look.SkinDesc = Skin ? LoadContentClass(FString(TEXT("Customization/")) + Skin) : nullptr;
		Look.OverrideColorData.PrimaryColor = FLinearColor(0.25f, 0.5f, 0.75f);
		Building.SetCustomizationDataLightweightNoApply(Look, true);
	}

	/** Builds a belt and a pipe, each 1000 long. */
	static TArray<AKRBuildable*> BuildBeltAndPipe(UWorld* World, const TFunction<void(AKRBuildable&)>& BeforeFinish)
	{
		// A generic lambda, because the belt and the pipe are different classes that are prepared
		// alike. The spline has to be set before spawning finishes.
		const auto Prepare = [&](auto& New)
		{
			*New.GetMutableSplinePointData() = MakeStraightSpline(FVector(1000.0, 0.0, 0.0));
			New.PlayBuildEffects(GetBuilder(World));
			// Runs after PlayBuildEffects but before spawning finishes. The callers still switch
			// to the legacy effect or add a skin here and expect that to count, so
			// PlayBuildEffects must not settle the kind of effect by itself.
			BeforeFinish(New);
		};
		return { SpawnBuilding<AKRBuildableConveyorBelt>(World, SlowBelt, PillarAt, Prepare),
			SpawnBuilding<AKRBuildablePipeline>(World, TEXT("Pipes/Build_PipeClay"), SoloAt, Prepare) };
	}

	static AKRBuildEffectActor* SpawnBlueprintEffect(UWorld* World)
	{
		AKRBuildEffectActor* const Effect = World->SpawnActor<AKRBuildEffectActor>(LoadContentClass(TEXT("Effects/Effect_Assemble")));
		Effect->SetOwner(GetBuilder(World));
		// The flag goes with the spawn, before any building is handed over, so the actor treats
		// them as a blueprint's from the start.
		Effect->SetIsBlueprint(true);
		return Effect;
	}
};

TEST_F(BuildEffect, BuildingsAndLightweightsAreHiddenAndThenShownOnTheServerAndOnAClient)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	const FLogLines Log(TEXT("LogGame"));
	BuildOneOfEach(Server);
	EXPECT_EQ(GetEffectActors(Server).Num(), 2) << "the solo building has an actor of its own, and the others share one";
	EXPECT_EQ(FindBuildingAt(Server, PillarAt)->GetBuildEffectActor(), FindBuildingAt(Server, BeamAt)->GetBuildEffectActor());

	Advance(1.0);
	// A collection in the middle of the effect would destroy whatever the effect uses without
	// holding a reference to it, and the checks below would then fail.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		for (const FVector& Location : { PillarAt, BeamAt, SoloAt })
		{
			const AKRBuildable* const Building = FindBuildingAt(World, Location);
			ASSERT_TRUE(Building);
			// Only the look is withheld during the effect. Collision stays on, so the building can
			// already be stood on.
			EXPECT_TRUE(Building->IsHidden() && Building->IsPlayingBuildEffect() && Building->GetActorEnableCollision());
		}
		EXPECT_FALSE(FindBuildingAt(World, PillarAt)->FindComponentByClass<UKRColoredInstanceMeshProxy>()->IsInstanced());
		EXPECT_TRUE(GetInstance(FindBuildingAt(World, LegacyAt)->FindComponentByClass<UKRColoredInstanceMeshProxy>()));
		// Without this check, a slab that never arrived would pass as a hidden one on the next
		// line.
		ASSERT_EQ(FindLightweights(World, ArchitectureClass(TEXT("Slab"))).IsEmpty(), false);
		EXPECT_FALSE(IsSlabShown(World));
	}

	Advance(EffectSeconds);
	ExpectAllShownAndNothingLeft(Server);
	ExpectAllShownAndNothingLeft(Client);
	EXPECT_EQ(FindBuildingAt(Client, BeamAt)->FindComponentByClass<UKRColoredInstanceMeshProxy>()->GetRelativeScale3D().Z, 2.0);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(BuildEffect, ABuildingEndsUpInTheInstanceListAndTheColoursOfOneWithoutAnEffect)
{
	// Each case is a class with a swatch and an optional skin. The last one is painted while its
	// effect is running.
	const struct
	{
		const TCHAR *Class, *Swatch, *Skin;
		bool bPaintedLater = false;
	} Cases[] = {
		{ TEXT("Buildables/Build_Pillar"), TEXT("Swatch_Slot3"), nullptr },
		{ TEXT("Buildables/Build_Pillar"), TEXT("Finish_Tinned"), nullptr },
		{ TEXT("Buildables/Build_Outhouse"), TEXT("Swatch_Custom"), nullptr },
		{ TEXT("/EffectTests/Build_Gazebo"), TEXT("Swatch_Custom"), TEXT("Skin_Festive") },
		{ TEXT("/EffectTests/Build_Gazebo"), TEXT("Swatch_Slot3"), TEXT("Skin_Festive"), true },
	};
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	FVector Row = FVector::ZeroVector;
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Case.Class) + TEXT(" ") + Case.Swatch));
		Row.Y += 1000.0;
		const auto Paint = [&Case](AKRBuildable& Building) { Customize(Building, Case.Swatch, Case.Skin); };
		// The reference building gets the same paint but no effect. The two stand side by side in
		// a row of their own, at X 1000 and 0.
		SpawnBuilding(Server, Case.Class, Row + BeamAt, Paint);
		AKRBuildable* const Building = SpawnBuilding(Server, Case.Class, Row + PillarAt,
			[&](AKRBuildable& New)
			{
				// A building that is painted later starts with another swatch and no skin, so it
				// can only match its neighbour if the new look replaces the old one during the
				// effect.
				Customize(New, Case.bPaintedLater ? TEXT("Swatch_Slot0") : Case.Swatch, Case.bPaintedLater ? nullptr : Case.Skin);
				New.PlayBuildEffects(GetBuilder(Server));
			});
		if (Case.bPaintedLater)
		{
			Advance(0.5);
			Building->SetCustomizationData_Native(FindBuildingAt(Server, Row + BeamAt)->GetCustomizationData_Native());
		}
		Advance(EffectSeconds);
		for (UWorld* const World : { Server.Get(), Client.Get() })
		{
			SCOPED_TRACE(World == Server.Get() ? "server" : "client");
			const UKRColoredInstanceMeshProxy* const Materialised = FindBuildingAt(World, Row + PillarAt)->FindComponentByClass<UKRColoredInstanceMeshProxy>();
			const UKRColoredInstanceMeshProxy* const Plain = FindBuildingAt(World, Row + BeamAt)->FindComponentByClass<UKRColoredInstanceMeshProxy>();
			// The manager is the instance list that the mesh is drawn from, and the custom data
			// holds its values per instance. Both have to match, or the building would look
			// different from its neighbour.
			EXPECT_EQ(Materialised->mInstanceManager, Plain->mInstanceManager);
			EXPECT_EQ(Materialised->GetInstanceCustomData(), Plain->GetInstanceCustomData());
		}
	}
}

TEST_F(BuildEffect, AnEffectActorThatIsDestroyedEarlyShowsItsBuildingsAndLightweights)
{
	// At 0.0 the actors are stopped right after building, before time has passed. At 0.5 the
	// effect is under way.
	for (const double Seconds : { 0.0, 0.5 })
	{
		FTestWorld& World = Open();
		BuildOneOfEach(World);
		Advance(Seconds);
		for (AKRBuildEffectActor* const Effect : GetEffectActors(World))
		{
			Effect->Stop();
		}
		// The legacy effect has no actor to stop, so destroying its component is what ends it
		// early.
		FindBuildingAt(World, LegacyAt)->GetActiveBuildEffect()->DestroyComponent();
		ExpectAllShownAndNothingLeft(World);
		CloseWorld(World);
	}
}

TEST_F(BuildEffect, ASaveInTheMiddleLoadsWithoutEffects)
{
	FTestWorld& World = Open();
	BuildOneOfEach(World);
	// This pillar is still dissolving when the world is saved. It must not come back as a whole
	// building after loading.
	IKRDismantleInterface::Execute_Dismantle(Build(World, TEXT("Pillar"), FVector(0.0, 1000.0, 0.0)));
	const FLogLines Log(TEXT("LogGame"));
	Advance(0.3);
	FTestWorld& Loaded = Restart(World);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 0);
	ExpectAllShownAndNothingLeft(Loaded);
	EXPECT_FALSE(FindBuildingAt(Loaded, FVector(0.0, 1000.0, 0.0)));
}

TEST_F(BuildEffect, WhatIsDismantledInTheMiddleDissolvesWhileTheRestIsFinished)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	const FLogLines Log(TEXT("LogGame"));
	BuildOneOfEach(Server);
	const FVector Aside(0.0, 1000.0, 0.0);
	AKRBuildable* const Pillar = Build(Server, TEXT("Pillar"), PillarAt + Aside);
	AKRBuildable* const Outhouse = Build(Server, TEXT("Outhouse"), LegacyAt + Aside);
	// The second slab of its class gets index 1, which is used for its removal below.
	BuildLightweightWithEffect(Server, TEXT("Slab"), SlabAt + Aside);
	Advance(1.0);

	const AKRBuildEffectActor* const Effect = Pillar->GetBuildEffectActor();
	const int32 NumProxies = GetProxies(Effect).Num();
	IKRDismantleInterface::Execute_Dismantle(Pillar);
	IKRDismantleInterface::Execute_Dismantle(Outhouse);
	LightweightsOf(Server).RemoveByInstanceIndex(ArchitectureClass(TEXT("Slab")), 1);
	Advance(0.3);
	// The outhouse plays its effect on itself, so only the pillar and the slab take proxies away
	// from the shared actor.
	EXPECT_EQ(GetProxies(Effect).Num(), NumProxies - 2);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		for (const FVector& Location : { PillarAt, LegacyAt })
		{
			const AKRBuildable* const Building = FindBuildingAt(World, Location + Aside);
			ASSERT_TRUE(Building);
			// Dissolving turns both states round: the mesh becomes visible again, while collision
			// ends at once.
			EXPECT_FALSE(Building->IsHidden() || Building->GetActorEnableCollision());
			const UMaterialInstanceDynamic* const Material = GetInstance(Building->FindComponentByClass<UKRColoredInstanceMeshProxy>());
			ASSERT_TRUE(Material);
			EXPECT_EQ(Material->Parent, LoadAsset(TEXT("/Game/Effects/Looks.Mat_Dissolve")));
		}
	}

	Advance(EffectSeconds);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		ExpectAllShownAndNothingLeft(World);
		// The dismantled slab was at index 1, so a false result there means that it is gone and
		// has not reappeared.
		EXPECT_FALSE(FindBuildingAt(World, PillarAt + Aside) || FindBuildingAt(World, LegacyAt + Aside) || IsSlabShown(World, 1));
	}
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(BuildEffect, ADismantledLightweightDissolvesAsCopiesOfItsMeshes)
{
	FTestWorld& World = Open();
	BuildLightweight(World, TEXT("PileDeck"), SlabAt);
	TArray<FTransform> Places;
	// The places are noted before the removal, because the handles belong to the lightweight and
	// cannot be relied on after it.
	for (const FInstanceHandle* const Handle : FindLightweights(World, ArchitectureClass(TEXT("PileDeck")))[0].InstanceHandles)
	{
		Places.Add(Handle->GetInstanceTransform());
	}
	LightweightsOf(World).RemoveByInstanceIndex(ArchitectureClass(TEXT("PileDeck")), 0);
	Advance(0.2);

	const TArray<UStaticMeshComponent*> Copies = GetDissolvingMeshes(World);
	ASSERT_EQ(Copies.Num(), Places.Num());
	for (int32 Index = 0; Index < Copies.Num(); ++Index)
	{
		// The copies are expected in the order of the handles, so equal indices belong to the same
		// mesh.
		EXPECT_TRUE(Copies[Index]->GetComponentTransform().Equals(Places[Index], 0.01));
		EXPECT_FALSE(Copies[Index]->IsCollisionEnabled());
	}
	// The owner is taken while the copies still exist. Later it shows that they were destroyed and
	// not merely dropped from the effect.
	const AActor* const Holder = Copies[0]->GetOwner();
	Advance(1.0);
	EXPECT_TRUE(GetDissolvingMeshes(World).IsEmpty());
	EXPECT_FALSE(Holder->FindComponentByClass<UStaticMeshComponent>());
}

TEST_F(BuildEffect, ADismantleEffectThatNeverStopsEndsAfterTenSecondsAndNoneEndsAtOnce)
{
	// With a duration of 1000 seconds only the ten-second limit can remove the building: it still
	// stands at 9.5 and is gone at 10.5.
	ChangeDefaults<UKRMaterialEffect_Build>(LoadContentClass(TEXT("Effects/Effect_Dismantle")))->SetDuration(1000.f);
	FTestWorld& World = Open();
	IKRDismantleInterface::Execute_Dismantle(SpawnBuilding(World, TEXT("Buildables/Build_Pillar"), PillarAt));
	Advance(9.5);
	EXPECT_TRUE(FindBuildingAt(World, PillarAt));
	Advance(1.0);
	EXPECT_FALSE(FindBuildingAt(World, PillarAt));

	ChangeDefaults<UKRBuildEffectSettings>()->mDefaultDismantleEffect.Reset();
	IKRDismantleInterface::Execute_Dismantle(SpawnBuilding(World, TEXT("Buildables/Build_Pillar"), PillarAt));
	// No time passes between the dismantling and this check, so without an effect the building
	// must go within the call.
	EXPECT_FALSE(FindBuildingAt(World, PillarAt));
}

TEST_F(BuildEffect, WithoutEffectContentEverythingIsShownAtOnce)
{
	ChangeDefaults<UKRBuildEffectSettings>()->mDefaultBuildEffect.Reset();
	FTestWorld& World = Open();
	// The subsystem has a default of its own besides the one in the settings, so both are cleared.
	// The effects would otherwise still find content.
	SetValue(AKRBuildableSubsystem::Get(World.Get()), TEXT("mDefaultBuildEffect"), nullptr);
	BuildOneOfEach(World);
	for (const FVector& Location : { PillarAt, BeamAt, SoloAt, LegacyAt })
	{
		EXPECT_TRUE(IsShown(FindBuildingAt(World, Location))) << Location.X;
	}
	EXPECT_TRUE(IsSlabShown(World));
}

TEST_F(BuildEffect, ASkippingOrInvisibleBuildingPlaysNoEffect)
{
	FTestWorld& World = Open();
	// The flag is set before spawning finishes, and the building must be shown straight away,
	// without any time passing.
	EXPECT_TRUE(IsShown(Build(World, TEXT("Pillar"), PillarAt, [](AKRBuildable& New) { SetValue(&New, TEXT("mSkipBuildEffect"), true); })));
	const AKRBuildable* const Invisible = SpawnBuilding(World, TEXT("Buildables/Build_Pillar"), BeamAt,
		[&World](AKRBuildable& New)
		{
			New.GetRootComponent()->SetVisibility(false);
			New.PlayBuildEffects(GetBuilder(World));
		});
	// An invisible building must not even remember who built it, although PlayBuildEffects was
	// called with a builder.
	EXPECT_FALSE(Invisible->GetBuildEffectInstigator());
	EXPECT_TRUE(GetEffectActors(World).IsEmpty());
}

TEST_F(BuildEffect, TheLegacyEffectShowsWhatItHasHiddenAndLeavesNoCopies)
{
	FTestWorld& World = Open();
	const AKRBuildable* const Outhouse = Build(
		World, TEXT("Outhouse"), LegacyAt, [](AKRBuildable& New) { SetValue(&New, TEXT("mHideOnBuildEffectStart"), true); });
	const AKRBuildable* const Trestle = SpawnBuilding(World, TEXT("Conveyors/Build_Trestle"), PillarAt,
		[&World](AKRBuildable& New)
		{
			SetValue(&New, TEXT("bForceLegacyBuildEffect"), true);
			New.SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_Trestle")));
			New.PlayBuildEffects(GetBuilder(World));
		});
	// Counted before time advances, while the trestle has only its own meshes. The copies made by
	// the effect are measured against this number.
	const int32 NumOwnMeshes = TInlineComponentArray<UStaticMeshComponent*>(Trestle).Num();
	Advance(0.5);
	EXPECT_TRUE(Outhouse->IsHidden());
	EXPECT_EQ(Outhouse->GetActiveBuildEffect()->GetCost()[0].Amount, 8);
	EXPECT_FALSE(AreShown(Trestle->GetLightweightInstanceHandles()));
	// The effect makes one mesh component for each hidden instance, since an instance cannot carry
	// a material of its own for the effect.
	EXPECT_EQ(TInlineComponentArray<UStaticMeshComponent*>(Trestle).Num(), NumOwnMeshes + Trestle->GetLightweightInstanceHandles().Num());

	Advance(EffectSeconds);
	EXPECT_TRUE(IsShown(Outhouse));
	EXPECT_TRUE(IsShown(Trestle));
	EXPECT_EQ(TInlineComponentArray<UStaticMeshComponent*>(Trestle).Num(), NumOwnMeshes);
}

TEST_F(BuildEffect, ABlueprintsBuildingsStayHiddenUntilItsEffectEndsAndThenBecomeLightweightsUnlessDismantled)
{
	FTestWorld& World = Open();
	UClass* const Slab = ArchitectureClass(TEXT("Slab"));
	AKRBuildEffectActor* const Effect = SpawnBlueprintEffect(World);
	AKRBuildable* const Pillar = BuildFromBlueprint(
		Effect, LoadContentClass(TEXT("Buildables/Build_Pillar")), LoadContentClass(TEXT("Buildables/Recipe_Pillar")), PillarAt);
	Pillar->DeferredBeginPlay();
	BuildFromBlueprint(Effect, Slab, ArchitectureRecipe(TEXT("Slab")), SlabAt);
	// Handed to the same effect as the other slab and dismantled before the end, so that only one
	// of the two may become a lightweight.
	AKRBuildable* const Dismantled = BuildFromBlueprint(Effect, Slab, ArchitectureRecipe(TEXT("Slab")), SoloAt);
	Advance(0.5);
	EXPECT_TRUE(Pillar->IsHidden());
	// The actor has a single static mesh besides its proxies. Shadow copies would raise the count
	// further.
	EXPECT_EQ(TInlineComponentArray<UStaticMeshComponent*>(Effect).Num(), GetProxies(Effect).Num() + 1) << "a blueprint has no shadow copies";

	IKRDismantleInterface::Execute_Dismantle(Dismantled);
	Effect->Stop();
	EXPECT_TRUE(IsShown(Pillar));
	// The slab's actor is replaced by a lightweight when the effect stops, so nothing is found at
	// its location any more, while the pillar stays an actor.
	EXPECT_FALSE(FindBuildingAt(World, SlabAt));
	EXPECT_EQ(FindLightweights(World, Slab).Num(), 1);
	EXPECT_TRUE(IsSlabShown(World));
}

TEST_F(BuildEffect, AMachinesLampShowsTheStatusThatItReachedDuringTheEffect)
{
	FTestWorld& World = Open();
	const FLogLines Log(TEXT("LogGame"));
	const AKRBuildable* const Plain = SpawnBuilding(World, TEXT("Machines/Build_Roller"), PillarAt);
	const AKRBuildable* const Materialised = SpawnBuilding(
		World, TEXT("Machines/Build_Roller"), SoloAt, [&World](AKRBuildable& New) { New.PlayBuildEffects(GetBuilder(World)); });
	Advance(EffectSeconds);

	const UKRProductionIndicatorInstanceComponent* const Lamp = Materialised->FindComponentByClass<UKRProductionIndicatorInstanceComponent>();
	EXPECT_TRUE(Lamp->IsInstanced());
	// The lamp has no instance to write to during the effect, so the status has to be carried over
	// when it gets one. A machine without an effect gives the expected values.
	EXPECT_EQ(Lamp->GetInstanceCustomData(), Plain->FindComponentByClass<UKRProductionIndicatorInstanceComponent>()->GetInstanceCustomData());
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 0);
}

TEST_F(BuildEffect, AClientShowsABlueprintsBuildingsUntilTheServerMakesLightweightsOfThem)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	const FLogLines Log(TEXT("LogGame"));
	AKRBuildEffectActor* const OnServer = SpawnBlueprintEffect(Server);
	OnServer->mEndStageSpeed = 0.f; // The server's effect lasts until it is stopped.
	BuildFromBlueprint(OnServer, LoadContentClass(TEXT("Buildables/Build_Pillar")), LoadContentClass(TEXT("Buildables/Recipe_Pillar")), PillarAt)
		->DeferredBeginPlay();
	BuildFromBlueprint(OnServer, ArchitectureClass(TEXT("Slab")), ArchitectureRecipe(TEXT("Slab")), SlabAt);
	ASSERT_TRUE(AdvanceUntil([&Client] { return FindBuildingAt(Client, PillarAt) && FindBuildingAt(Client, SlabAt); }));

	AKRBuildEffectActor* const OnClient = SpawnBlueprintEffect(Client);
	for (const FVector& Location : { PillarAt, SlabAt })
	{
		// The buildings are hidden at the client before any effect of its own has been given them.
		EXPECT_FALSE(IsShown(FindBuildingAt(Client, Location)));
		FindBuildingAt(Client, Location)->HandleBlueprintSpawnedBuildEffect(OnClient);
	}
	Advance(EffectSeconds);
	EXPECT_TRUE(IsShown(FindBuildingAt(Client, PillarAt)) && IsShown(FindBuildingAt(Client, SlabAt)));
	// The client's effect is over but the server's is not, so the slab is still an actor here and
	// shows instances of its own.
	EXPECT_FALSE(FindBuildingAt(Client, SlabAt)->GetLightweightInstanceHandles().IsEmpty());

	OnServer->Stop();
	Advance(2.0);
	EXPECT_TRUE(IsShown(FindBuildingAt(Client, PillarAt)));
	// When the server ends its effect, the slab's actor disappears at the client too and the
	// lightweight takes its place.
	EXPECT_FALSE(FindBuildingAt(Client, SlabAt));
	EXPECT_TRUE(IsSlabShown(Client));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(BuildEffect, ABeltOrAPipeWithASkinStaysHiddenDuringItsEffect)
{
	const TArray<AKRBuildable*> Buildings = BuildBeltAndPipe(Open(),
		[](AKRBuildable& New)
		{
			SetValue(&New, TEXT("mFactorySkinClass"), LoadContentClass(TEXT("Buildables/Skins_Stilthouse")));
			Customize(New, TEXT("Swatch_Slot0"), TEXT("Skin_Festive"));
		});
	for (const AKRBuildable* const Building : Buildings)
	{
		// Checked without advancing, as a skin applied while spawning finishes could bring the
		// instances back into view at once.
		EXPECT_FALSE(AreShown(Building->GetLightweightInstanceHandles()));
	}
	Advance(EffectSeconds);
	EXPECT_TRUE(IsShown(Buildings[0]) && IsShown(Buildings[1]));
}

TEST_F(BuildEffect, EachBeltOfABlueprintMaterialisesAlsoAtAClient)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	constexpr int32 NumBuilt = 3;
	for (const int32 FirstBuilt : { 0, 1 }) // Its belts begin a line, or continue one. Both lines go on behind it.
	{
		// Five belts form each line, and the second line is set 1000 aside. The blueprint's three
		// are belts 0 to 2 in the first round and 1 to 3 in the second.
		const TArray<AKRBuildableConveyorBelt*> Line = SpawnBeltRun(Server, SlowBelt, FVector(0, 1000 * FirstBuilt, 0), { 800, 800, 800, 800, 800 });
		Advance(1.0);
		AKRBuildEffectActor* const Effect = SpawnBlueprintEffect(Client);
		for (int32 Index = FirstBuilt; Index < FirstBuilt + NumBuilt; ++Index)
		{
			EXPECT_TRUE(FindBuildingAt(Client, Line[Index]->GetActorLocation())->HandleBlueprintSpawnedBuildEffect(Effect));
		}
		const auto CountSegments = [Effect] { return GetProxies<USplineMeshComponent>(Effect).Num(); };
		ASSERT_TRUE(AdvanceUntil([&] { return CountSegments() > 0; }));
		// A belt of 800 is made of five segments, so three belts give 15. The count follows the
		// first segment's appearance directly, so the belts have to start together.
		EXPECT_EQ(CountSegments(), NumBuilt * 5);
	}
}

TEST_F(BuildEffect, TheLegacyEffectOfABeltOrAPipePlaysOnSegmentsAlongItsSpline)
{
	const TArray<AKRBuildable*> Buildings = BuildBeltAndPipe(Open(), [](AKRBuildable& New) { SetValue(&New, TEXT("bForceLegacyBuildEffect"), true); });
	Advance(0.5);
	for (const AKRBuildable* const Building : Buildings)
	{
		const TArray<USplineMeshComponent*> Segments = GetProxies<USplineMeshComponent>(Building);
		// A length of 1000 takes six segments.
		ASSERT_EQ(Segments.Num(), 6);
		// The end of the last segment, taken to world space, has to meet the end of the spline, or
		// the segments would not cover the whole belt.
		const FVector End = Segments.Last()->GetComponentTransform().TransformPosition(Segments.Last()->GetEndPosition());
		EXPECT_TRUE(End.Equals(Building->GetActorLocation() + FVector(1000.0, 0.0, 0.0), 1.0));
		EXPECT_TRUE(GetInstance(Segments[0]));
		EXPECT_FALSE(AreShown(Building->GetLightweightInstanceHandles()));
	}
	Advance(EffectSeconds);
	for (const AKRBuildable* const Building : Buildings)
	{
		EXPECT_TRUE(IsShown(Building));
		EXPECT_FALSE(Building->FindComponentByClass<USplineMeshComponent>());
	}
}

TEST_F(BuildEffect, AWireMaterialisesOnItsStrandsAndVanishesWithoutDissolving)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	const FLogLines Log(TEXT("LogGame"));
	const auto BuildWire = [&Server](const FVector& Location)
	{
		// The poles stand 500 to either side of the location, so each wire is 1000 long and is
		// found at its middle.
		const AActor* const First = SpawnPole(Server, Location - FVector(0.0, 500.0, 0.0));
		const AActor* const Second = SpawnPole(Server, Location + FVector(0.0, 500.0, 0.0));
		return SpawnBuilding<AKRBuildableWire>(Server, TEXT("Power/Build_TinWire"), Location,
			[&](AKRBuildableWire& New)
			{
				// The wire is connected first, so that it has both ends when the effect is
				// requested.
				New.Connect(GetSocket(First), GetSocket(Second));
				New.PlayBuildEffects(GetBuilder(Server));
			});
	};
	BuildWire(PillarAt);
	AKRBuildableWire* const Cut = BuildWire(BeamAt);
	const auto GetStrand = [](UWorld* World) { return FindBuildingAt(World, PillarAt)->FindComponentByClass<UStaticMeshComponent>(); };
	Advance(0.3);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		ASSERT_TRUE(FindBuildingAt(World, PillarAt) && GetStrand(World) && GetInstance(GetStrand(World)));
		EXPECT_EQ(FindBuildingAt(World, PillarAt)->GetActiveBuildEffect()->GetClass(), LoadContentClass(TEXT("Effects/Effect_Wire")));
	}
	IKRDismantleInterface::Execute_Dismantle(Cut);
	// The cut wire is gone within the call, though its build effect was still running. Other
	// buildings would stay for a while to dissolve.
	EXPECT_FALSE(FindBuildingAt(Server, BeamAt));

	Advance(1.0);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		EXPECT_TRUE(IsShown(FindBuildingAt(World, PillarAt)));
		// The strand must get its ordinary material back in place of the effect's dynamic one.
		EXPECT_EQ(GetStrand(World)->GetMaterial(0), LoadAsset(TEXT("/Game/Customization/Looks.Mat_Painted")));
		EXPECT_FALSE(FindBuildingAt(World, BeamAt));
	}
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(BuildEffect, AClientThatDoesNotKnowTheBuilderSeesTheBuildingWhenTheServersEffectEnds)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);
	// A plain actor is not replicated, so the client cannot resolve it as the builder.
	AActor* const Stranger = Server->SpawnActor<AActor>();
	Build(Server, TEXT("Stilthouse"), SoloAt, [Stranger](AKRBuildable& New) { New.PlayBuildEffects(Stranger); });
	Advance(1.0);
	ASSERT_TRUE(FindBuildingAt(Client, SoloAt));
	// Without a builder the client starts no effect actor. It depends on the server to learn when
	// the building may be shown.
	EXPECT_TRUE(GetEffectActors(Client).IsEmpty());
	Advance(EffectSeconds);
	EXPECT_TRUE(IsShown(FindBuildingAt(Client, SoloAt)));
}

TEST_F(BuildEffect, EverySampleBuildingFindsItsEffectMaterialsAndIsShownAgain)
{
	TArray<FString> Files;
	IFileManager::Get().FindFilesRecursive(Files, *FPaths::ProjectContentDir(), TEXT("Build_*.txt"), true, false);
	// Without any files the loops below would check nothing and the test would pass.
	ASSERT_FALSE(Files.IsEmpty());
	// The file system promises no order. Sorting gives each building the same place in every run.
	Files.Sort();

	FTestWorld& World = Open();
	const FLogLines Log(TEXT("LogGame"));
	FVector Location = FVector::ZeroVector;
	for (const FString& File : Files)
	{
		Location.X += 3000.0;
		// Cuts the extension and the content folder off the path, so that a file
		// Buildables/Build_Pillar.txt in that folder becomes Buildables/Build_Pillar, the form
		// that SpawnBuilding takes.
		const FString Package = FPaths::GetBaseFilename(File, false).RightChop(FPaths::ProjectContentDir().Len());
		SpawnBuilding(World, *Package, Location, [&World](AKRBuildable& New) { New.PlayBuildEffects(GetBuilder(World)); });
	}
	// Waits for the effects to finish instead of for a fixed time, since the buildings differ in
	// how long theirs last.
	ASSERT_TRUE(AdvanceUntil([&World] { return GetEffectActors(World).IsEmpty(); }, 20.0));
	for (TActorIterator<AKRBuildable> It(World.Get()); It; ++It)
	{
		// A new HUB hides most of its parts. Each of their classes also stands here by itself.
		const bool bIsShown = It->GetParentBuildableActor() || (!It->IsHidden() && AreShown(It->GetLightweightInstanceHandles()));
		EXPECT_TRUE(bIsShown && !It->IsPlayingBuildEffect()) << testing::PrintToString(It->GetName());
	}
	// A building could be shown again even if a material for its effect was not found, so the log
	// is checked as well.
	EXPECT_FALSE(Log.Contains(TEXT("Failed to find remap material")));
}
