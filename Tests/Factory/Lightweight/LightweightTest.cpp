/*
 * Checks lightweights within a single world: how pieces are built, hit, painted, removed, turned
 * into temporary actors and back, and saved. Tests build through the fixture, advance time so that
 * the subsystem can work, and then read its runtime data or trace against the instances. Removed
 * pieces leave empty slots, so an index stays valid until a load closes the gaps. Console
 * variables that affect how a world starts are set before it is opened. The save tests either
 * restart a world or feed bytes straight into a separate subsystem.
 */
#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "KRGameState.h"
#include "LightweightFixture.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRObjectReference.h"
#include "Save/ObjectReaderFName.h"
#include "Serialization/MemoryWriter.h"
#include "SeedOf.h"

namespace
{
	/** Traces down onto a place, and returns the instance that was hit. Its owner is null if there was none. */
	FInstanceHandle TraceInstanceAt(UWorld* World, const FVector& Location)
	{
		FHitResult Hit;
		FInstanceHandle Handle;
		World->LineTraceSingleByChannel(Hit, Location + FVector(0, 0, 500), Location - FVector(0, 0, 500), ECC_Visibility);
		AAbstractInstanceManager::ResolveHit(Hit, Handle);
		return Handle;
	}

	TArray<uint8> SaveBlock(UWorld* World)
	{
		TArray<uint8> Bytes;
		// The writer does its work in the constructor, so the unnamed object has filled the bytes
		// by the end of this statement.
		FObjectWriterFName(&LightweightsOf(World), Bytes, FSaveCustomVersion::LatestVersion);
		return Bytes;
	}

	/** Reads the bytes into a subsystem of its own. Returns the number of lightweights, or -1 if the archive reports an error. */
	int32 LoadBlock(UWorld* World, const TArray<uint8>& Bytes)
	{
		// Created as a plain object instead of being spawned, so that loading damaged bytes leaves
		// the world's own subsystem alone.
		AKRLightweightBuildableSubsystem* const Target = NewObject<AKRLightweightBuildableSubsystem>(World->PersistentLevel);
		const FObjectReaderFName Reader(Target, Bytes, FSaveCustomVersion::LatestVersion, World, GPackageFileUEVersion, false);
		int32 Num = 0;
		for (const auto& Entry : Target->GetAllRuntimeInstanceData())
		{
			// Counts slots, whether or not they hold a valid lightweight.
			Num += Entry.Value.Num();
		}
		// Marked so that the next collection can take it, as each truncated block leaves such an
		// object behind.
		Target->MarkAsGarbage();
		return Reader.IsError() ? -1 : Num;
	}
}

TEST_F(Lightweight, ABuiltPieceIsALightweightThatStopsTracesUntilItIsRemoved)
{
	FTestWorld& World = Open();
	TArray<FLightweightBuildableInstanceRef> Row = BuildRow(World, 2, TEXT("PileDeck"));
	EXPECT_EQ(CountActors<AActor>(World, Row[0].BuildableClass), 0);
	// A pile deck consists of three instances. The count of 6 at the end of this test follows from
	// that: two decks remain, with three instances each.
	EXPECT_EQ(Row[1].ResolveBuildableInstanceData()->InstanceHandles.Num(), 3);

	FLightweightBuildableInstanceRef Hit;
	const FVector Place = Row[1].Transform.GetLocation();
	ASSERT_TRUE(AKRLightweightBuildableSubsystem::ResolveLightweightInstance(TraceInstanceAt(World, Place), Hit));
	EXPECT_EQ(Hit.LightweightBuildableID, 1);

	EXPECT_TRUE(Hit.Remove());
	// The first removal reports success, a second one of the same piece reports that there was
	// nothing to remove.
	EXPECT_FALSE(Hit.Remove());
	EXPECT_EQ(TraceInstanceAt(World, Place).GetOwner(), nullptr);
	// The reference is a copy that still names its class and index, so it stays valid after the
	// removal. It just no longer leads to a lightweight, and no temporary can be made from it.
	EXPECT_TRUE(Row[1].IsValid());
	EXPECT_EQ(Row[1].SpawnTemporaryBuildable(), nullptr);
	// The new deck stands in the old place but gets index 2, since the empty slot 1 is not used
	// again.
	EXPECT_EQ(BuildLightweight(World, TEXT("PileDeck"), Place).LightweightBuildableID, 2);

	// Below the range, already removed, and one past the last index 2: none of these calls may
	// touch the two decks that stand.
	for (const int32 Index : { -1, 1, 3 })
	{
		LightweightsOf(World).RemoveByInstanceIndex(Hit.BuildableClass, Index);
	}
	EXPECT_EQ(AAbstractInstanceManager::GetInstanceManager(World)->GetNumInstances(), 6);
}

TEST_F(Lightweight, APieceThatCannotBeALightweightStaysAnActor)
{
	FTestWorld& World = Open();
	ChangeDefaults<AKRBuildable>(Slab)->mHologramClass = nullptr; // With a hologram, the piece would look its recipe up.
	EXPECT_TRUE(IsValid(SpawnBuilding(World, Slab))) << "without a recipe";
	EXPECT_FALSE(BuildLightweight(World, TEXT("SolidSlab"), FVector(0, 5000, 0)).IsValid());
	// The invalid reference alone could also mean that nothing was built, so the actor itself is
	// looked up.
	EXPECT_NE(FindBuildableAt(World, FVector(0, 5000, 0)), nullptr);
	EXPECT_TRUE(LightweightsOf(World).GetAllRuntimeInstanceData().IsEmpty());
}

TEST_F(Lightweight, ATemporaryIsHitPaintedAndDismantledInPlaceOfItsLightweight)
{
	for (const TCHAR* UsePool : { TEXT("1"), TEXT("0") })
	{
		// Set before the world is opened, so that it starts with or without the pool.
		SetConsoleVariable(TEXT("KR.Lightweight.UseBuildablePool"), UsePool);
		FTestWorld& World = Open();
		const FLightweightBuildableInstanceRef Piece = BuildRow(World, 1)[0];
		const FVector Place = Piece.Transform.GetLocation();

		PaintLightweight(Piece, PaintOfSlot(3));
		AKRBuildable* const Temporary = Piece.SpawnTemporaryBuildable();
		// While the temporary exists, a trace must hit it and no longer the subsystem, or the
		// place would be occupied twice.
		EXPECT_EQ(TraceInstanceAt(World, Place).GetOwner(), Temporary);
		EXPECT_EQ(Temporary->GetActorLocation(), Place);
		EXPECT_EQ(LightweightsOf(World).GetRuntimeDataIndexForBuildable(Temporary), 0);

		Advance(1.1);
		// Nothing holds the temporary, so it is gone after 1.1, and the subsystem owns the hit
		// again. The paint has to survive this change back.
		EXPECT_EQ(TraceInstanceAt(World, Place).GetOwner(), &LightweightsOf(World));
		EXPECT_EQ(FindLightweights(World, Slab)[0].CustomizationData.SwatchDesc.Get(), SwatchOfSlot(3));
		EXPECT_EQ(FindLightweights(World, Slab)[0].CustomizationData.Data.Num(), 20);

		Piece.SpawnTemporaryBuildable()->SetIsQueuedForDismantle(true);
		// The same wait as above, but a piece that is queued for dismantling must keep its
		// temporary.
		Advance(1.1);
		ASSERT_EQ(LightweightsOf(World).GetNumTemporaries(), 1);
		IKRDismantleInterface::Execute_Dismantle(Piece.SpawnTemporaryBuildable());
		Advance(1.1);
		// Dismantling empties the slot without deleting it: the array keeps its length, and the
		// missing recipe marks the slot as empty.
		EXPECT_EQ(FindLightweights(World, Slab).Num(), 1);
		EXPECT_FALSE(FindLightweights(World, Slab)[0].HasRecipe());
		EXPECT_EQ(LightweightsOf(World).GetNumTemporaries(), 0);
		EXPECT_EQ(TraceInstanceAt(World, Place).GetOwner(), nullptr);
		CloseWorld(World);
	}
}

TEST_F(Lightweight, ConvertersKeepExactlyTheLightweightsWithinTheirRadius)
{
	// The limits per frame are raised above the number of pieces, so that the waits below suffice
	// for whatever a move of a converter changes.
	SetConsoleVariable(TEXT("KR.Lightweight.MaxNumTemporarySpawnsPerFrame"), TEXT("1000"));
	SetConsoleVariable(TEXT("KR.Lightweight.MaxNumTemporaryDeletionsPerFrame"), TEXT("1000"));
	for (const TCHAR* UsePool : { TEXT("1"), TEXT("0") })
	{
		SetConsoleVariable(TEXT("KR.Lightweight.UseBuildablePool"), UsePool);
		FTestWorld& World = Open();
		AKRLightweightBuildableSubsystem& Subsystem = LightweightsOf(World);
		// Seeded anew in each pass, so that the runs with and without the pool get the same
		// places.
		FRandomStream Random(SeedOf(7));
		const auto RandomPlace = [&Random]
		{ return FVector(Random.FRandRange(-4000., 4000.), Random.FRandRange(-4000., 4000.), Random.FRandRange(1000., 2000.)); };
		TArray<FLightweightBuildableInstanceRef> Pieces;
		for (int32 Count = 0; Count < 300; ++Count)
		{
			Pieces.Add(BuildLightweight(World, Count % 2 ? TEXT("Slab") : TEXT("PileDeck"), RandomPlace()));
		}
		const std::vector<FString> Before = DescribeLightweights(World);

		TMap<AActor*, float> Radii;
		// Compares the subsystem with a plain search over all pieces. A piece must have a
		// temporary exactly if at least one converter is within its radius, and with no converters
		// left none may have one.
		const auto ExpectTemporariesInRange = [&]
		{
			Advance(2.2);
			for (const FLightweightBuildableInstanceRef& Piece : Pieces)
			{
				bool bIsNear = false;
				for (const auto& Converter : Radii)
				{
					bIsNear |= FVector::Dist(Converter.Key->GetActorLocation(), Piece.Transform.GetLocation()) <= Converter.Value;
				}
				ASSERT_EQ(Subsystem.FindTemporaryByBuildableClassAndIndex(Piece.BuildableClass, Piece.LightweightBuildableID) != nullptr, bIsNear);
			}
		};

		AActor* const Wide = Subsystem.AddInstanceConverterInstigator(1500, nullptr, FTransform(RandomPlace()));
		// A negative radius falls back to the default, which the table below expects to be 800.
		AActor* const Default = Subsystem.AddInstanceConverterInstigator(-5, nullptr, FTransform(RandomPlace()));
		Radii = { { Wide, 1500.f }, { Default, 800.f } };
		for (int32 Step = 0; Step < 6; ++Step)
		{
			ExpectTemporariesInRange();
			// The check comes before the move, so the first round sees the starting places. Even
			// steps move the default converter, odd steps the wide one.
			Subsystem.SetInstanceInstigatorLocation(Step % 2 ? Wide : Default, RandomPlace());
		}
		Subsystem.RemoveInstanceConverterInstigator(Wide);
		// One converter is removed through the subsystem, the other is simply destroyed. Both must
		// let go of their temporaries.
		Default->Destroy();
		Radii.Empty();
		ExpectTemporariesInRange();
		// After the many conversions there and back, each lightweight must have its old index,
		// place, paint and recipe.
		EXPECT_EQ(DescribeLightweights(World), Before);
		CloseWorld(World);
	}
}

TEST_F(Lightweight, WithoutThePoolAConverterSpawnsSixteenForEachMoveOfMoreThanAMetre)
{
	SetConsoleVariable(TEXT("KR.Lightweight.UseBuildablePool"), TEXT("0"));
	FTestWorld& World = Open();
	for (int32 Count = 0; Count < 40; ++Count)
	{
		// The slabs lie one centimetre apart, so the 40 are within the radius of 800 at each
		// position below, and only the limit on spawning decides the numbers.
		BuildLightweight(World, TEXT("Slab"), FVector(0, 0, Count));
	}
	AActor* const Converter = LightweightsOf(World).AddInstanceConverterInstigator(800);
	// Distance counts from the last place that caused spawning: 99 is too little, 101 yields 16,
	// 200 is only 99 farther on, and 202 yields another 16. The way back to 0 brings the remaining
	// 8.
	for (const auto& [X, Expected] : { std::pair(0., 0), { 99., 0 }, { 101., 16 }, { 200., 16 }, { 202., 32 }, { 0., 40 } })
	{
		Converter->SetActorLocation(FVector(X, 0, 0));
		Advance(1.1);
		EXPECT_EQ(LightweightsOf(World).GetNumTemporaries(), Expected) << X;
	}
}

TEST_F(Lightweight, ConvertersShareASearchOnlyWhenTheyStandTogetherWithLikeRadii)
{
	// The first converter reaches 5800, short of the slab at 5830. The second would reach 5860,
	// 5910 and 5890. In the first case it is 10 away with a radius larger by 50, so it shares the
	// first one's search and finds nothing. A difference of 100 in radius, or a distance of 40,
	// gives it a search of its own.
	for (const auto& [Apart, Radius, NumFound] : { std::tuple(10., 850.f, 0), { 10., 900.f, 1 }, { 40., 850.f, 1 } })
	{
		// Only a search of the second converter's own can reach the slab.
		FTestWorld& World = Open();
		BuildLightweight(World, TEXT("Slab"), FVector(5830, 0, 0));
		LightweightsOf(World).AddInstanceConverterInstigator(800, nullptr, FTransform(FVector(5000, 0, 0)));
		LightweightsOf(World).AddInstanceConverterInstigator(Radius, nullptr, FTransform(FVector(5000 + Apart, 0, 0)));
		Advance(0.2);
		EXPECT_EQ(LightweightsOf(World).GetNumTemporaries(), NumFound) << Apart << " " << Radius;
		CloseWorld(World);
	}
}

TEST_F(Lightweight, ThePoolGrowsOnlyWhenItMay)
{
	FTestWorld& World = Open();
	const TArray<FLightweightBuildableInstanceRef> Row = BuildRow(World, 21);
	// Uses up the 20 slabs of the pool, so that the last piece of the row depends on growth.
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Row[Index].SpawnTemporaryBuildable();
	}
	SetConsoleVariable(TEXT("KR.Lightweight.GrowPoolSize"), TEXT("0"));
	EXPECT_EQ(Row[20].SpawnTemporaryBuildable(), nullptr);
	SetConsoleVariable(TEXT("KR.Lightweight.GrowPoolSize"), TEXT("10"));
	EXPECT_NE(Row[20].SpawnTemporaryBuildable(), nullptr);
	// The pool has grown by 10, and the new temporary has taken one of them.
	EXPECT_EQ(LightweightsOf(World).GetBuildablePool().GetNumIdle(Slab), 9);
}

TEST_F(Lightweight, AChangedColourSlotRecolours501LightweightsAFrame)
{
	FTestWorld& World = Open();
	BuildRow(World, 600);
	FFactoryCustomizationColorSlot Colour;
	// A float holds 0.125 exactly, so the custom data can be compared with == below.
	Colour.PrimaryColor = FLinearColor(0.125f, 0.f, 0.f);
	AKRGameState::Get(World)->Server_SetBuildingColorDataForSlot(FindLightweights(World, Slab)[0].CustomizationData.ColorSlot, Colour);
	// The first frame recolours 501 of the 600 slabs and the second the other 99. The lightweights
	// are fetched again after each tick to read their current colour.
	for (const int32 Expected : { 501, 600 })
	{
		Tick();
		const auto Lightweights = FindLightweights(World, Slab);
		EXPECT_EQ(std::count_if(Lightweights.begin(), Lightweights.end(),
					  [](const auto& Lightweight) { return Lightweight.InstanceHandles[0]->GetCustomData()[0] == 0.125f; }),
			Expected);
	}
}

TEST_F(Lightweight, AHoveredBlueprintKeepsItsTemporariesAndEndsWithItsLastLightweight)
{
	FTestWorld& World = Open();
	AKRBlueprintProxy* const Blueprint = World->SpawnActor<AKRBlueprintProxy>();
	TArray<FLightweightBuildableInstanceRef> Row = BuildRow(World, 50, TEXT("Slab"), Blueprint);
	LightweightsOf(World).BlueprintProxyHoveredForDismantle(Blueprint);
	Advance(0.2);
	// Hovering converts the blueprint's pieces without any converter nearby.
	EXPECT_EQ(Blueprint->GetBuildables().Num(), 50);

	LightweightsOf(World).BlueprintProxyStopHoveredForDismantle(Blueprint);
	Tick();
	// A single tick after the hovering ends is enough, unlike the wait that a temporary of a lone
	// piece gets.
	EXPECT_EQ(LightweightsOf(World).GetNumTemporaries(), 0);
	for (FLightweightBuildableInstanceRef& Piece : Row)
	{
		// Tested before each removal, so the blueprint must last until the fiftieth and go with
		// it.
		ASSERT_TRUE(IsValid(Blueprint));
		Piece.Remove();
	}
	EXPECT_FALSE(IsValid(Blueprint));
}

TEST_F(Lightweight, ALoadClosesUpTheIndicesAndKeepsPaintAndBlueprint)
{
	FTestWorld& World = Open();
	TArray<FLightweightBuildableInstanceRef> Row = BuildRow(World, 3, TEXT("Slab"), World->SpawnActor<AKRBlueprintProxy>());
	// Leaves a gap at index 1. The load closes it, so the third slab moves from index 2 to 1, and
	// the blueprint's own list of indices must follow.
	Row[1].Remove();
	PaintLightweight(Row[2], PaintOfSlot(5));

	FTestWorld& Loaded = Restart(World);
	ASSERT_EQ(FindLightweights(Loaded, Slab).Num(), 2) << "The temporary and the pool are not saved.";
	const FRuntimeBuildableInstanceData& Last = FindLightweights(Loaded, Slab)[1];
	EXPECT_TRUE(Last.Transform.Equals(Row[2].Transform));
	EXPECT_EQ(Last.CustomizationData.SwatchDesc.Get(), SwatchOfSlot(5));
	ASSERT_TRUE(Last.BlueprintProxy.IsValid());
	EXPECT_EQ(Last.BlueprintProxy->GetLightweightClassAndIndices()[0].Indices, TArray<int32>({ 0, 1 }));
	EXPECT_EQ(TraceInstanceAt(Loaded, Last.Transform.GetLocation()).GetOwner(), &LightweightsOf(Loaded));
	// These 20 actors are the new world's pool. The slabs themselves are not among them.
	EXPECT_EQ(CountActors<AActor>(Loaded, Slab), 20);

	// With the management switched off, the same save has to yield ordinary actors that keep their
	// paint and their common blueprint.
	SetConsoleVariable(TEXT("KR.AllowLightweightManagement"), TEXT("0"));
	FTestWorld& Reverted = Restart(Loaded);
	EXPECT_TRUE(LightweightsOf(Reverted).GetAllRuntimeInstanceData().IsEmpty());
	AKRBuildable* const Actor = FindBuildableAt(Reverted, Row[2].Transform.GetLocation());
	ASSERT_TRUE(Actor && Actor->GetBlueprintProxy());
	EXPECT_EQ(Actor->GetBlueprintProxy()->GetBuildables().Num(), 2);
	EXPECT_EQ(Actor->GetCustomizationData_Native().SwatchDesc.Get(), SwatchOfSlot(5));

	SetConsoleVariable(TEXT("KR.AllowLightweightManagement"), TEXT("1"));
	// Switched on again, the two actors from the save become lightweights once more.
	EXPECT_EQ(DescribeLightweights(Restart(Reverted)).size(), 2u);
}

TEST_F(Lightweight, TheSavedBlockHasItsFormatAndSurvivesDamage)
{
	FTestWorld& World = Open();
	TArray<uint8> ActorPart = SaveBlock(World);
	// Without lightweights the block ends in an int32, the number of classes. Cutting it off
	// leaves the part in front, to which each block below adds its own number and data.
	ActorPart.SetNum(ActorPart.Num() - sizeof(int32));

	UClass* const Material = LoadContentClass(TEXT("Customization/Material_Adobe"));
	UClass* const Pattern = LoadContentClass(TEXT("Customization/Pattern_Chevrons"));
	UClass* const Recipe = ArchitectureRecipe(TEXT("Slab"));
	FFactoryCustomizationData Paint = PaintOfSlot(2);
	Paint.MaterialDesc = Material;
	Paint.PatternDesc = Pattern;
	Paint.PatternRotation = 3;
	Paint.OverrideColorData.SecondaryColor = FLinearColor(0.25f, 0.5f, 0.75f);
	BuildLightweight(World, TEXT("Slab"), FVector(10, 20, 30)).SetCustomizationData(Paint);

	// Builds the expected bytes by hand, with one record whatever the count claims. This way a
	// block can announce more than it contains.
	const auto MakeBlock = [&](UObject* Class, int32 Count, UObject* RecipeReference)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		// The values are taken by copy because the archive's operator needs something it can
		// modify. The fold writes them from left to right.
		const auto Write = [&Writer](auto... Values) { ((Writer << Values), ...); };
		const FObjectReferenceDisc None;
		Write(1, FObjectReferenceDisc(Class), Count);
		// Rotation, location and scale, each number a double: the identity quaternion, then 10,
		// 20, 30, then 1 on each axis.
		Write(0., 0., 0., 1., 10., 20., 30., 1., 1., 1.);
		Write(FObjectReferenceDisc(SwatchOfSlot(2)), FObjectReferenceDisc(Material), FObjectReferenceDisc(Pattern), None);
		// The two colours are floats: the primary one left at black, then the secondary one from
		// the paint. The rotation of the pattern, 3, takes a single byte.
		Write(0.f, 0.f, 0.f, 1.f, 0.25f, 0.5f, 0.75f, 1.f, None, uint8(3), FObjectReferenceDisc(RecipeReference), None);
		TArray<uint8> Whole = ActorPart;
		Whole.Append(Bytes);
		return Whole;
	};
	const TArray<uint8> Block = MakeBlock(Slab, 1, Recipe);
	// Compared byte for byte, so any change to the order or width of the saved fields fails here.
	ASSERT_TRUE(SaveBlock(World) == Block);

	EXPECT_EQ(LoadBlock(World, Block), 1);
	// An unusable class costs only its own lightweights and is no error, whereas an impossible
	// count below makes the whole archive fail.
	EXPECT_EQ(LoadBlock(World, MakeBlock(Recipe, 1, Recipe)), 0) << "not a class of buildings";
	EXPECT_EQ(LoadBlock(World, MakeBlock(Slab, 1, World.Get())), 1) << "The building outlives its recipe.";
	EXPECT_EQ(LoadBlock(World, MakeBlock(Slab, -1, Recipe)), -1);
	EXPECT_EQ(LoadBlock(World, MakeBlock(Slab, MAX_int32, Recipe)), -1);
	// Tries each length from the bare actor part up to one byte less than the whole. Each cut must
	// be reported as an error, wherever in the record it falls.
	for (int32 Size = ActorPart.Num(); Size < Block.Num(); ++Size)
	{
		ASSERT_EQ(LoadBlock(World, TArray<uint8>(Block.GetData(), Size)), -1) << Size;
	}
}

TEST_F(Lightweight, ADamagedSaveMayNameAnyClassAndScale)
{
	FTestWorld& World = Open();
	// The getter returns a constant map. The cast allows entries that building would not produce
	// to be planted before the save.
	auto& Lightweights = const_cast<AKRLightweightBuildableSubsystem::FLightweightsByClass&>(LightweightsOf(World).GetAllRuntimeInstanceData());
	for (const TCHAR* const Name : { TEXT("Drones/Build_Dovecote"), TEXT("Conveyors/Build_BeltCanvas") })
	{
		FRuntimeBuildableInstanceData& Damaged = Lightweights.FindOrAdd(LoadContentClass(Name)).AddDefaulted_GetRef();
		Damaged.Transform.SetScale3D(FVector(1e30));
		// A slot without a recipe counts as empty, so the damaged entries need one to take part in
		// the load.
		Damaged.BuiltWithRecipe = ArchitectureRecipe(TEXT("Slab"));
	}
	FTestWorld& Loaded = Restart(World);
	EXPECT_EQ(CountActors<AKRBuildableDroneStation>(Loaded), 1);
	const TActorIterator<AKRBuildableConveyorBelt> Belt(Loaded.Get());
	ASSERT_TRUE(Belt);
	// The scale of 1e30 must not carry over into the belt. A length that is not a number would
	// fail this comparison too.
	EXPECT_LT(Belt->GetLength(), 1000.f);
}
