/*
 * Tests how items on conveyors are reported and shown: as radioactive emitters, as meshes on the
 * conveyors' own components, and as instances that a subsystem draws from shared buckets. The
 * conveyor's own answer for the location of an item serves as the reference, and AreSamePlaces
 * compares it with what was found. The fixture builds a run of belt, lift and belt, and Watch
 * plays frames in which conveyors count as rendered, since the subsystem draws what is reported
 * visible. The last tests check the sampled spline, the bounds and the data texture without a
 * world.
 */
#include "Belts.h"
#include "Blueprints.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorInstanceMeshBucket.h"
#include "Conveyors/KRConveyorItemInstanceComponent.h"
#include "Conveyors/KRConveyorItemRenderTargetWriter.h"
#include "Conveyors/KRConveyorItemSubSystem.h"
#include "Conveyors/KRConveyorVisibilityMesh.h"
#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRSubsystemClasses.h"
#include "Lifts.h"
#include "SetValue.h"
#include "World/KRRadioactivitySubsystem.h"

namespace
{
	/** A chain's spline rounds the corners between its conveyors. An item at the top of a lift lies up to 7 units beside its true place. */
	constexpr double SplineTolerance = 7.0;

	UClass* Ore() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }
	UClass* Clay() { return LoadContentClass(TEXT("Items/Desc_Clay")); }
	UClass* Pitchblende() { return LoadContentClass(TEXT("Items/Desc_Pitchblende")); }
	UClass* Tray() { return LoadContentClass(TEXT("Conveyors/Desc_LiftTray")); }
	FConveyorBeltItem At(UClass* Class, float Offset) { return FConveyorBeltItem(FInventoryItem(Class), Offset); }

	/** Returns where the conveyor itself says that its items of a class are; without a class, all of them. */
	TArray<FVector> GetTruePlaces(const TArray<AKRBuildableConveyorBase*>& Conveyors, const UClass* Class = nullptr)
	{
		TArray<FVector> Places;
		for (const AKRBuildableConveyorBase* const Conveyor : Conveyors)
		{
			for (const FConveyorBeltItem& Item : Conveyor->GetItems())
			{
				if (FVector Direction; !Class || Item.Item.IsOf(Class))
				{
					Conveyor->GetLocationAndDirectionAtOffset(Item.Offset, Places.AddDefaulted_GetRef(), Direction);
				}
			}
		}
		return Places;
	}

	// Pairs each expected place with the nearest actual one and removes that from the list, so two
	// expected items cannot share one drawn instance. Equal counts are checked first, so the list
	// does not run empty. Actual is taken by value because it is used up.
	testing::AssertionResult AreSamePlaces(TArray<FVector> Actual, const TArray<FVector>& Expected, double Tolerance = 0.1)
	{
		if (Actual.Num() != Expected.Num())
		{
			return testing::AssertionFailure() << Actual.Num() << " places instead of " << Expected.Num();
		}
		for (const FVector& Place : Expected)
		{
			Actual.Sort([&Place](const FVector& A, const FVector& B) { return FVector::Dist(A, Place) > FVector::Dist(B, Place); });
			if (const FVector Nearest = Actual.Pop(); FVector::Dist(Nearest, Place) > Tolerance)
			{
				return testing::AssertionFailure() << testing::PrintToString(Nearest.ToString()) << " is the nearest to "
												   << testing::PrintToString(Place.ToString());
			}
		}
		return testing::AssertionSuccess();
	}

	/** Returns the world locations of the instances with which a conveyor's own components show a class of item. */
	TArray<FVector> GetOwnInstances(const AActor* Conveyor, UClass* Class)
	{
		TArray<FVector> Places;
		for (const UInstancedStaticMeshComponent* const Meshes : TInlineComponentArray<UInstancedStaticMeshComponent*>(Conveyor))
		{
			FTransform Transform;
			// The mesh test ends the loop at once for a component that shows something else, and
			// an index past the last instance ends it by returning false. The last argument asks
			// for world space.
			for (int32 Index = 0; Meshes->GetStaticMesh() == UKRItemDescriptor::GetItemMesh(Class) && Meshes->GetInstanceTransform(Index, Transform, true);
				++Index)
			{
				Places.Add(Transform.GetLocation());
			}
		}
		return Places;
	}

	int32 CountOwnComponents(const AActor* Conveyor) { return TInlineComponentArray<UInstancedStaticMeshComponent*>(Conveyor).Num(); }

	TArray<FVector> GetEmitterPlaces(const AActor* Conveyor)
	{
		TArray<FVector> Places;
		if (const FRadioactiveSource* const Source = AKRRadioactivitySubsystem::Get(Conveyor)->FindSource(Conveyor))
		{
			for (const FRadioactiveEmitter& Emitter : Source->Emitters)
			{
				// Emitters are kept relative to a component, so they have to be brought into world
				// space before they can be compared with the conveyor's places.
				Places.Add(Source->AttachRoot->GetComponentTransform().TransformPosition(Emitter.RelativeLocation));
			}
		}
		return Places;
	}

	class ConveyorItems : public FBuildingFixture
	{
	public:
		/** The item subsystem draws only the classes that are loaded before it. */
		const TArray<UClass*> LoadedItems = { Ore(), Clay(), Pitchblende() };

		/** Far enough from the origin to tell world space from local space, and near enough to the player to be drawn. */
		const FVector Start = FVector(1500.0, 2500.0, 700.0);

		/** Spawns a bent belt, a lift that carries items down, and a straight belt, linked in this order. */
		TArray<AKRBuildableConveyorBase*> SpawnRun(UWorld* World, UKRFactoryConnectionComponent* Source = nullptr)
		{
			TArray<FSplinePointData> Bend = MakeStraightSpline(FVector(900.0, 900.0, 0.0));
			Bend[0].ArriveTangent = Bend[0].LeaveTangent = FVector(0.0, 1400.0, 0.0);
			Bend[1].ArriveTangent = Bend[1].LeaveTangent = FVector(1400.0, 0.0, 0.0);
			// The lift is 800 high, so its top meets the end of the first belt. It is reversed and
			// so takes items in there and lets them out at the bottom, where the last belt starts.
			const FVector Bottom = Start + FVector(900.0, 900.0, -800.0);
			auto* First = SpawnBelt(World, LoadContentClass(SlowBelt), Start, Bend, Source);
			auto* Lift = SpawnLift(World, SlowLift, Bottom, { 800.f, true }, First->GetConnection1());
			return { First, Lift, SpawnBeltRun(World, SlowBelt, Bottom, { 1000.f }, Lift->GetConnection1())[0] };
		}

		FTestWorld& OpenWithPlayer()
		{
			FTestWorld& World = Open(FString(), { NM_Standalone });
			World.Join()->GetPawn()->SetActorLocation(Start);
			return World;
		}

		static AKRConveyorItemSubsystem* SpawnItemSubsystem(UWorld* World)
		{
			return World->SpawnActor<AKRConveyorItemSubsystem>(GetDefault<UKRSubsystemClasses>()->mConveyorItemSubsystemClass.LoadSynchronous());
		}

		/** Plays frames in which the renderer sees these conveyors. */
		void Watch(const TArray<AKRBuildableConveyorBase*>& Conveyors, int32 NumFrames = 4)
		{
			while (NumFrames-- > 0)
			{
				for (const AKRBuildableConveyorBase* const Conveyor : Conveyors)
				{
					auto* Box = Conveyor->FindComponentByClass<UKRConveyorVisibilityMesh>();
					// Stands in for the renderer by setting the time of the last rendering and
					// reporting the box as visible before each frame. A conveyor that is left out
					// of the list is not reported and in time drops out of the drawing.
					Box->SetLastRenderTime(Conveyor->GetWorld()->GetTimeSeconds());
					Box->ReportVisibility();
				}
				Tick();
			}
		}

		/** Returns the origins of the instances that the visible buckets of a class draw, without those that only fill a bucket up. */
		static TArray<FVector> GetDrawn(
			UWorld* World, UClass* Class, TArray<FRenderTransform> FInstancedStaticMeshSceneProxy::* List = &FInstancedStaticMeshSceneProxy::InstanceTransforms)
		{
			TArray<FVector> Places;
			// The class must have a bucket group here. It gets one by being loaded before the
			// subsystem is spawned or through LazyAddConveyorItemOfClass.
			for (const UKRConveyorInstanceMeshBucket* const Bucket : AKRConveyorItemSubsystem::Get(World)->FindBucketGroup(Class)->Buckets)
			{
				EXPECT_EQ(Bucket->GetStaticMesh(), UKRItemDescriptor::GetItemMesh(Class));
				for (const FRenderTransform& Transform : static_cast<const FInstancedStaticMeshSceneProxy*>(Bucket->GetSceneProxy())->*List)
				{
					// Unused slots of a bucket have their origin at zero, so an item exactly at
					// the world origin would be left out too. Start keeps the runs away from it.
					if (Bucket->IsVisible() && !Transform.Origin.IsZero())
					{
						Places.Add(FVector(Transform.Origin));
					}
				}
			}
			return Places;
		}
	};
}

// ---------------------------------------------------------------------------------------------------------------------
// Radioactivity

TEST_F(ConveyorItems, SignificantConveyorsReportTheTruePlacesOfRadioactiveItems)
{
	FTestWorld& World = Open();
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(World);
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get(World.Get());
	for (AKRBuildableConveyorBase* const Conveyor : Run)
	{
		Conveyor->AddItems({ At(Pitchblende(), 600.f), At(Ore(), 400.f), At(Pitchblende(), 200.f) });
	}
	Run[0]->GainedSignificance_Native();
	Run[1]->GainedSignificance_Native();

	const auto ExpectTruePlaces = [&](const char* Path)
	{
		SCOPED_TRACE(Path);
		Radioactivity->Tick(0.f);
		EXPECT_TRUE(AreSamePlaces(GetEmitterPlaces(Run[0]), GetTruePlaces({ Run[0] }, Pitchblende()), SplineTolerance));
		EXPECT_TRUE(AreSamePlaces(GetEmitterPlaces(Run[1]), GetTruePlaces({ Run[1] }, Pitchblende()), SplineTolerance));
		EXPECT_EQ(Radioactivity->FindSource(Run[2]), nullptr);
	};
	// The order matters. Before the first frame no chain exists and the conveyors are ticked one
	// by one; the frames then build the chain, so both ways of ticking are covered.
	for (const bool bHasChain : { false, true })
	{
		if (bHasChain)
		{
			Tick(0.2f); // Several sub-steps, of which only one reports.
			Tick();
		}
		else
		{
			Run[0]->Factory_Tick(0.f);
			Run[1]->Factory_Tick(0.f);
		}
		ASSERT_EQ(Run[1]->GetConveyorChainActor() != nullptr, bHasChain);
		ExpectTruePlaces("the factory tick");
		Run[0]->Tick(0.f);
		Run[1]->Tick(0.f);
		ExpectTruePlaces("the actor tick");
	}
	Tick(0.2f);
	Radioactivity->Tick(0.f);
	// The lift still holds its two radioactive items. If each sub-step of the long frame added a
	// report, there would be more emitters.
	EXPECT_EQ(GetEmitterPlaces(Run[1]).Num(), 2);

	Advance(12.0);
	Radioactivity->Tick(0.f);
	EXPECT_TRUE(GetEmitterPlaces(Run[0]).IsEmpty()) << "The items have left the first belt.";
}

TEST_F(ConveyorItems, ConveyorThatTicksReportsEachItemOnce)
{
	FTestWorld& World = Open();
	AKRBuildableConveyorBase* const Belt = SpawnRun(World)[0];
	Belt->AddItems({ At(Pitchblende(), 200.f) });
	Belt->GainedSignificance_Native();
	// Ticking is switched on after the spawn, so the tick function needs its target and its
	// registration set by hand. Now both the actor tick and the factory handle the same item,
	// which must still count once.
	Belt->PrimaryActorTick.bCanEverTick = true;
	Belt->PrimaryActorTick.Target = Belt;
	Belt->PrimaryActorTick.RegisterTickFunction(Belt->GetLevel());
	Belt->SetActorTickEnabled(true);
	Advance(0.2);

	// The next frame may tick the belt before the subsystem takes in what the factory has queued.
	Belt->Tick(0.f);
	AKRRadioactivitySubsystem::Get(World.Get())->Tick(0.f);
	EXPECT_EQ(GetEmitterPlaces(Belt).Num(), 1);
}

// ---------------------------------------------------------------------------------------------------------------------
// The conveyor's own meshes

TEST_F(ConveyorItems, ConveyorKeepsOneComponentForEachClassOfItsOwnItems)
{
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(Open());
	for (AKRBuildableConveyorBase* const Conveyor : { Run[0], Run[1] })
	{
		// A lift shows its trays in a component of its own, in addition to one for each class of
		// item.
		const int32 NumShelfComponents = Conveyor->GetIsConveyorLift() ? 1 : 0;
		const auto ExpectShown = [&](int32 NumClasses)
		{
			Conveyor->TickItemTransforms(0.f);
			EXPECT_EQ(CountOwnComponents(Conveyor), NumClasses + NumShelfComponents);
			EXPECT_TRUE(AreSamePlaces(GetOwnInstances(Conveyor, Ore()), GetTruePlaces({ Conveyor }, Ore())));
			EXPECT_TRUE(AreSamePlaces(GetOwnInstances(Conveyor, Clay()), GetTruePlaces({ Conveyor }, Clay())));
			EXPECT_TRUE(AreSamePlaces(GetOwnInstances(Conveyor, Tray()), NumShelfComponents ? GetTruePlaces({ Conveyor }) : TArray<FVector>()));
		};
		Conveyor->AddItems({ At(Clay(), 650.f), At(Ore(), 500.f), At(Clay(), 350.f), At(Ore(), 200.f), At(Ore(), 0.f) });
		ExpectShown(2);
		Conveyor->Factory_DequeueItem();
		ExpectShown(2);
		// With the front clay gone, the list is ore, clay, ore, ore. Index 1 is thus the last
		// clay, and its component has to go with it.
		Conveyor->Factory_RemoveItemAt(1);
		ExpectShown(1);

		Conveyor->DestroyVisualItems();
		EXPECT_EQ(CountOwnComponents(Conveyor), 0);
		ExpectShown(1);
	}
}

TEST_F(ConveyorItems, TheFactorysDebugDisplayLabelsEachConveyorWithItsPlaceInItsRun)
{
	FTestWorld& World = Open();
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(World);
	Tick();

	TMap<FString, FVector> Labels;
	const FDelegateHandle Handle = FDebugDrawing::OnDrawn.AddLambda([&Labels](const FDebugDrawing& Drawing) { Labels.Add(Drawing.Text, Drawing.Location); });
	float LineHeight = 0.f, Y = 0.f;
	AKRBuildableSubsystem::Get(World.Get())->DisplayDebug(NewObject<UCanvas>(), FDebugDisplayInfo({ TEXT("Factory") }, {}), LineHeight, Y);
	// The handler refers to a local map, so it has to be removed before the test ends.
	FDebugDrawing::OnDrawn.Remove(Handle);

	ASSERT_EQ(Labels.Num(), 3);
	EXPECT_EQ(Labels.FindRef(TEXT("Bucketindex: 0, Index: 0, BucketLength: 3")), Run.Last()->GetActorLocation()) << "A run begins downstream.";
}

TEST_F(ConveyorItems, FrozenItemsStandWhereTheyLay)
{
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(Open());
	for (AKRBuildableConveyorBase* const Conveyor : { Run[0], Run[1] })
	{
		Conveyor->AddItems({ At(Ore(), 500.f), At(Clay(), 350.f), At(Ore(), 200.f) });
		Conveyor->BuildStaticItemInstances();
		// The second call must replace the first set of instances and not add to it, or the number
		// of places would double.
		Conveyor->BuildStaticItemInstances();
		EXPECT_TRUE(AreSamePlaces(GetOwnInstances(Conveyor, Ore()), GetTruePlaces({ Conveyor }, Ore())));
		EXPECT_EQ(GetOwnInstances(Conveyor, Tray()).Num(), Conveyor->GetIsConveyorLift() ? 3 : 0);
		// The instances go in a later frame, so their absence is checked after time has advanced.
		Conveyor->DestroyStaticItemInstancesNextFrame();
	}
	Advance(0.1);
	EXPECT_EQ(CountOwnComponents(Run[0]) + CountOwnComponents(Run[1]), 0);
}

// ---------------------------------------------------------------------------------------------------------------------
// The item subsystem

TEST_F(ConveyorItems, DrawnInstancesMatchTheChain)
{
	FTestWorld& World = OpenWithPlayer();
	SpawnItemSubsystem(World);
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(World);
	for (AKRBuildableConveyorBase* const Conveyor : Run)
	{
		Conveyor->AddItems({ At(Ore(), 600.f), At(Clay(), 400.f), At(Ore(), 200.f) });
	}
	Watch(Run);
	// Taken one frame before the last, so these are the places that the renderer must get as the
	// previous transforms.
	const TArray<FVector> OneFrameAgo = GetTruePlaces(Run, Ore());
	Watch(Run, 1);

	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces(Run, Ore()), SplineTolerance));
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Clay()), GetTruePlaces(Run, Clay()), SplineTolerance));
	// Trays are held to the narrow default tolerance of 0.1, while the items get the tolerance for
	// the rounded spline.
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Tray()), GetTruePlaces({ Run[1] })));
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore(), &FInstancedStaticMeshSceneProxy::PrevInstanceTransforms), OneFrameAgo, SplineTolerance));
	EXPECT_TRUE(GetDrawn(World, Pitchblende()).IsEmpty());

	// A split replaces the belt and the chain while both are being drawn.
	const auto Halves = AKRBuildableConveyorBelt::Split(CastChecked<AKRBuildableConveyorBelt>(Run[2]), 500.f, true);
	const TArray<AKRBuildableConveyorBase*> NewRun = { Run[0], Run[1], Halves[0], Halves[1] };
	Watch(NewRun);
	// Collecting the garbage clears away what is left of the replaced belt and chain, so the
	// frames after it show whether the drawing still leans on them.
	CollectGarbage(RF_NoFlags);
	Watch(NewRun);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces(NewRun, Ore()), SplineTolerance));
}

TEST_F(ConveyorItems, ClientDrawsTheServersItems)
{
	FTestWorld& Server = Open();
	auto* Spawner = SpawnBuilding<AKRBuildableCheatItemSpawner>(Server, TEXT("Creative/Build_ItemSpawner"), Start - FVector(0.0, 500.0, 0.0));
	Spawner->SetItemDescriptor(Ore());
	const TArray<AKRBuildableConveyorBase*> OnServer = SpawnRun(Server, FindComponent<UKRFactoryConnectionComponent>(Spawner, TEXT("Output1")));
	Advance(5.0);

	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&Client] { return Client.GetPlayer()->GetPawn() != nullptr; }));
	SpawnItemSubsystem(Client);
	Server->GetFirstPlayerController()->GetPawn()->SetActorLocation(Start);
	Client.GetPlayer()->GetPawn()->SetActorLocation(Start);
	Advance(10.0);
	// The iterator does not promise the order of the flow, so this list serves for watching and
	// for comparing places, not for picking a conveyor by its index.
	TArray<AKRBuildableConveyorBase*> OnClient;
	for (TActorIterator<AKRBuildableConveyorBase> It(Client.Get()); It; ++It)
	{
		OnClient.Add(*It);
	}
	ASSERT_EQ(OnClient.Num(), OnServer.Num());

	Watch(OnClient);
	EXPECT_GT(GetDrawn(Client, Ore()).Num(), 10);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(Client, Ore()), GetTruePlaces(OnClient), SplineTolerance));

	// Nothing takes the items, so they come to rest, at most one step beyond the end.
	Advance(25.0);
	Watch(OnClient);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(Client, Ore()), GetTruePlaces(OnServer), FConveyorLookupTable::Spacing + SplineTolerance));
	EXPECT_EQ(GetDrawn(Client, Tray()).Num(), OnServer[1]->GetItems().Num());
	EXPECT_EQ(AKRConveyorItemSubsystem::Get(Server.Get()), nullptr);
}

TEST_F(ConveyorItems, BucketsFollowTheNumberOfItems)
{
	FTestWorld& World = OpenWithPlayer();
	const AKRConveyorItemSubsystem* const Subsystem = SpawnItemSubsystem(World);
	AKRBuildableConveyorBase* const Belt = SpawnBeltRun(World, SlowBelt, Start, { 13000.f })[0];
	const struct
	{
		// A bucket holds 32 instances, so 97 items need 4 buckets, the last with a single item.
		// Buckets that are no longer needed stay and are hidden: 20 items leave 1 of 4 visible, 33
		// leave 2.
		int32 NumItems, NumBuckets, NumVisible;
	} Steps[] = { { 32, 1, 1 }, { 64, 2, 2 }, { 97, 4, 4 }, { 20, 4, 1 }, { 0, 4, 0 }, { 33, 4, 2 } };
	for (const auto& Step : Steps)
	{
		SCOPED_TRACE(Step.NumItems);
		TArray<FConveyorBeltItem> Items;
		for (int32 Index = Step.NumItems; Index > 0; --Index)
		{
			Items.Add(At(Ore(), Index * 125.f));
		}
		Belt->TakeItems();
		Belt->AddItems(Items);
		Watch({ Belt });

		const auto& Buckets = Subsystem->FindBucketGroup(Ore())->Buckets;
		EXPECT_EQ(Buckets.Num(), Step.NumBuckets);
		EXPECT_EQ(Buckets.FilterByPredicate([](const UKRConveyorInstanceMeshBucket* Bucket) { return Bucket->IsVisible(); }).Num(), Step.NumVisible);
		EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces({ Belt }), SplineTolerance));
	}
}

TEST_F(ConveyorItems, OnlyConveyorsInViewAndInRangeAreDrawn)
{
	FTestWorld& World = OpenWithPlayer();
	TArray<AKRBuildableConveyorBase*> Belts;
	// The first two lie within the draw distance at its default. The third, at 21000, does not and
	// must stay undrawn, although it is reported as visible.
	for (const double Distance : { 1000.0, 2000.0, 21000.0 })
	{
		Belts.Add(SpawnBeltRun(World, SlowBelt, Start + FVector(0.0, Distance, 0.0), { 2000.f })[0]);
		Belts.Last()->AddItems({ At(Ore(), 100.f) });
	}
	const auto IsReported = [&](int32 Index) { return Belts[Index]->FindComponentByClass<UKRConveyorVisibilityMesh>()->IsReported(); };
	Watch(Belts);
	EXPECT_FALSE(IsReported(0));

	// A subsystem finds the chains that are older than itself, also after another one has had them.
	AKRConveyorItemSubsystem* const First = SpawnItemSubsystem(World);
	Watch(Belts);
	First->Destroy();
	EXPECT_EQ(AKRConveyorItemSubsystem::Get(World.Get()), nullptr);
	SpawnItemSubsystem(World);
	Watch(Belts);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces({ Belts[0], Belts[1] }), SplineTolerance));
	EXPECT_TRUE(IsReported(2));

	// A conveyor out of view is kept for some time: after 55 frames the second belt is still
	// drawn, after 65 it is not.
	Watch({ Belts[0] }, 55);
	EXPECT_EQ(GetDrawn(World, Ore()).Num(), 2);
	Watch({ Belts[0] }, 10);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces({ Belts[0] }), SplineTolerance));
	EXPECT_FALSE(IsReported(1));
	EXPECT_LT(Belts[1]->GetLastRenderTime(), World->GetTimeSeconds() - 2.0);

	SetConsoleVariable(TEXT("QVT.Conveyor.MaxDrawDistance"), TEXT("30000"));
	Watch(Belts);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces(Belts), SplineTolerance));
}

TEST_F(ConveyorItems, ConveyorsInADesignerAreNotDrawn)
{
	FTestWorld& World = OpenWithPlayer();
	SpawnItemSubsystem(World);
	const TArray<AKRBuildableConveyorBase*> Run = SpawnRun(World);
	Run[0]->AddItems({ At(Ore(), 200.f) });
	Run[2]->AddItems({ At(Ore(), 200.f) });
	MoveIntoDesigner(Run[0], GetMutableDefault<AKRBuildableBlueprintDesigner>());
	Watch(Run);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces({ Run[2] }), SplineTolerance));
}

TEST_F(ConveyorItems, ItemsWithoutAMeshAndChainsWithoutLengthAreSkipped)
{
	// Taking the mesh away before the subsystem is spawned keeps clay from getting a bucket group
	// at the start.
	SetValue(ChangeDefaults<UKRItemDescriptor>(Clay()), TEXT("mConveyorMesh"), nullptr);
	FTestWorld& World = OpenWithPlayer();
	// The second world shows whether a group for clay that is made there leaks into the first one,
	// and at the end whether the first world's clay leaks back.
	FTestWorld& OtherWorld = OpenWithPlayer();
	AKRConveyorItemSubsystem* const Subsystem = SpawnItemSubsystem(World);
	SpawnItemSubsystem(OtherWorld)->LazyAddConveyorItemOfClass(Clay());

	TArray<AKRBuildableConveyorBase*> Run = SpawnRun(World);
	Run[0]->AddItems({ At(Clay(), 400.f), At(Ore(), 200.f) });
	Run[1]->AddItems({ At(Clay(), 400.f) });
	// A lift of height 0 makes a chain without length. Its ore must not be drawn, so the ore on
	// the first belt is all that is expected.
	Run.Add(SpawnLift(World, SlowLift, Start + FVector(0.0, -1000.0, 0.0), { 0.f }));
	Run.Last()->AddItems({ At(Ore(), 0.f) });
	Watch(Run);
	EXPECT_EQ(Subsystem->FindBucketGroup(Clay()), nullptr);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Ore()), GetTruePlaces({ Run[0] }, Ore()), SplineTolerance));

	Subsystem->LazyAddConveyorItemOfClass(Clay());
	Watch(Run);
	EXPECT_TRUE(AreSamePlaces(GetDrawn(World, Clay()), GetTruePlaces(Run, Clay()), SplineTolerance));
	EXPECT_TRUE(GetDrawn(OtherWorld, Clay()).IsEmpty());
}

TEST_F(ConveyorItems, FrequencyLimitsTheUpdates)
{
	const AKRConveyorItemSubsystem* const Subsystem = SpawnItemSubsystem(OpenWithPlayer());
	SetConsoleVariable(TEXT("QVT.Conveyor.Frequency"), TEXT("10"));
	// The subsystem takes up a new setting as it ticks, so some time has to pass. Ten updates a
	// second are an interval of 0.1 s, and 0 means a tick in each frame.
	Advance(0.5);
	EXPECT_EQ(Subsystem->GetActorTickInterval(), 0.1f);
	SetConsoleVariable(TEXT("QVT.Conveyor.Frequency"), TEXT("0"));
	Advance(0.5);
	EXPECT_EQ(Subsystem->GetActorTickInterval(), 0.f);
}

TEST(ConveyorLookupTable, InterpolatesAndKeepsItsHeadingWhereTheSplineTurnsBack)
{
	USplineComponent* const Spline = NewObject<USplineComponent>();
	Spline->SetSplinePoints({ FVector::ZeroVector, FVector(45.0, 0.0, 0.0) }, ESplineCoordinateSpace::Local);
	FConveyorLookupTable Table = FConveyorLookupTable::Sample(*Spline);
	// Samples lie 30 apart, so a spline of 45 has them at 0 and 30. An offset of 12 is
	// interpolated between them, while -50 and 40 lie outside and are held at 0 and 30.
	ASSERT_EQ(Table.Locations.Num(), 2);
	for (const auto& [Offset, X] : { std::pair(-50.f, 0.f), { 12.f, 12.f }, { 30.f, 30.f }, { 40.f, 30.f } })
	{
		EXPECT_NEAR(Table.GetTransformAt(Offset).Origin.X, X, 0.5f) << Offset;
	}

	// The spline runs to 100 and straight back to 0. On the way back its direction points against
	// X, but the table must keep facing along X and stay upright, so that items do not flip over.
	Spline->SetSplinePoints({ FVector::ZeroVector, FVector(100.0, 0.0, 0.0), FVector::ZeroVector }, ESplineCoordinateSpace::Local);
	Table = FConveyorLookupTable::Sample(*Spline);
	for (float Offset = 0.f; Offset < 200.f; Offset += 10.f)
	{
		const FRenderTransform Transform = Table.GetTransformAt(Offset);
		EXPECT_TRUE(Transform.TransformRows[0].Equals(FVector3f(1.f, 0.f, 0.f), 0.001f)) << Offset;
		EXPECT_TRUE(Transform.TransformRows[2].Equals(FVector3f(0.f, 0.f, 1.f), 0.001f)) << Offset;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Bounds and the data texture

TEST(ConveyorItemBounds, StayWhileTheItemsMoveWithinTheSlack)
{
	UStaticMesh* const Mesh = NewObject<UStaticMesh>();
	Mesh->LocalBox = FBox(FVector(-10.0), FVector(10.0));
	auto* Items = NewObject<UKRConveyorItemInstanceComponent>();
	Items->SetStaticMesh(Mesh);
	const auto Update = [Items](double X)
	{
		// The instance at 9000 must not count with this range: a box around it would reach beyond
		// 9000, while 240 is expected.
		Items->UpdateCustomBounds({ FTransform(FVector(X, 0.0, 0.0)), FTransform(FVector(X + 180.0, 0.0, 0.0)), FTransform(FVector(9000.0)) }, 0, 3);
		// The offset of 777 would show in the result if the box, which is in world space already,
		// were moved once more.
		const FBox Box = Items->CalcBounds(FTransform(FVector(777.0))).GetBox();
		return std::pair(Box.Min.X, Box.Max.X);
	};
	// The mesh reaches 10 to each side and the slack adds 50, so the box goes from 0 - 60 = -60 to
	// 180 + 60 = 240. At 49 the items end at 239, inside the old box, so it stays. At 50 they
	// reach 240 and the box is laid out anew, from 50 - 60 = -10 to 230 + 60 = 290.
	EXPECT_EQ(Update(0.0), std::pair(-60.0, 240.0));
	EXPECT_EQ(Update(49.0), std::pair(-60.0, 240.0));
	EXPECT_EQ(Update(50.0), std::pair(-10.0, 290.0));
	// While the component is hidden, its box does not follow the items, however far they move.
	Items->SetVisibility(false);
	EXPECT_EQ(Update(5000.0), std::pair(-10.0, 290.0));
}

TEST(ConveyorItemTexture, PacksValuesByTheSizeOfAPixel)
{
	const struct
	{
		// The size picks the number format: 300 is cut to 300 - 256 = 44 in a pixel of 4 bytes,
		// but fits as 44 + 1 * 256 in one of 8. Both cut off fractions, so 1.75 becomes 1. A size
		// of 12 writes nothing.
		int32 BytesPerPixel;
		TArray<uint8> Pixel;
	} Cases[] = {
		{ 4, { 1, 255, 44, 0 } },
		{ 8, { 1, 0, 255, 255, 44, 1, 0, 0 } },
		{ 16, { 0, 0, 0xE0, 0x3F, 0, 0, 0x80, 0xBF, 0, 0, 0x96, 0x43, 0, 0, 0, 0 } },
		{ 12, {} },
	};
	for (const auto& Case : Cases)
	{
		TArray<uint8> Buffer;
		// The buffer is filled with 7, so a write outside pixel 1 shows up. Its 48 bytes hold
		// three pixels of the largest size, 16.
		Buffer.Init(7, 48);
		TArray<uint8> Expected = Buffer;
		std::copy_n(Case.Pixel.GetData(), Case.Pixel.Num(), Expected.GetData() + Case.BytesPerPixel);
		KRConveyorItemRendererWriter::PackValue(1.75f, -1.f, 300.f, 0.f, Buffer, 1, Case.BytesPerPixel);
		EXPECT_TRUE(Buffer == Expected) << Case.BytesPerPixel;
	}
}

TEST(ConveyorItemTexture, IsCreatedResizedAndFlushed)
{
	UTexture2D* Texture = nullptr;
	TArray<uint8> Buffer = { 1, 2, 3 };
	KRConveyorItemRendererWriter::SetupBuffer(Texture, Buffer, PF_A16B16G16R16, 4, 2, NAME_None);
	EXPECT_EQ(Buffer.Num(), 128);
	EXPECT_EQ(Buffer[0], 0);

	Buffer[0] = 9;
	KRConveyorItemRendererWriter::ResizeBuffer(Texture, Buffer, 3, 2, NAME_None);
	// Here 3 by 2 pixels of 8 bytes make 48. Unlike the setup, which clears the buffer, resizing
	// keeps the bytes that still fit.
	EXPECT_EQ(Buffer.Num(), 48);
	EXPECT_EQ(Buffer[0], 9);
	EXPECT_TRUE(!Texture->SRGB && Texture->Filter == TF_Nearest && Texture->AddressX == TA_Clamp && Texture->AddressY == TA_Clamp);

	// The last argument decides about the upload. The buffer is cleared without an upload as well.
	KRConveyorItemRendererWriter::FlushBuffer(Texture, Buffer, FVector4(), false);
	EXPECT_EQ(Buffer[0], 0);
	EXPECT_TRUE(Texture->RecordedUploads.IsEmpty());

	// The vector holds the place in the texture and then the place in the source. Its numbers are
	// cut to integers, so 1.9 becomes 1.
	KRConveyorItemRendererWriter::FlushBuffer(Texture, Buffer, FVector4(1.9, 2.0, 3.0, 4.0), true);
	ASSERT_EQ(Texture->RecordedUploads.Num(), 1);
	const auto& [Region, Pitch, Bpp] = Texture->RecordedUploads[0];
	EXPECT_EQ(std::tuple(Region.DestX, Region.DestY, Region.SrcX, Region.SrcY, Region.Width, Region.Height), std::tuple(1u, 2u, 3, 4, 3u, 2u));
	EXPECT_EQ(std::pair(Pitch, Bpp), std::pair(24u, 2u));
}
