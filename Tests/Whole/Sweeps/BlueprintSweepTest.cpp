/*
 * Sweeps the building classes of the content through blueprints and checks that what comes out
 * equals what went in. The first test takes one class at a time: it builds it inside a designer,
 * writes it to a blueprint, and compares a preview, the build gun's hologram and a real copy with
 * it. The second puts many buildings into one blueprint and compares loading it at once with
 * placing it over several frames. Both rely on values gathered before the originals are
 * dismantled, and on counts of the objects that a save would contain.
 */
#include "AbstractInstanceInterface.h"
#include "Blueprints.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/StaticMesh.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Lightweights.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SampleFactory.h"
#include "Save/KRSaveSession.h"
#include "SweepFixture.h"
#include "TestBuildGun.h"

#include <map>

/** Copies every building class of the content through a blueprint file. */
class BlueprintSweep : public TSlicedSweep<FSweepFixture>
{
public:
	static inline const FVector Site{ -20000.0, -20000.0, 0.0 };
	static inline const FVector CopyOffset{ 0.0, 20000.0, 0.0 };

	/** Returns one line for each value that the copy does not share. A copy that has not begun play may have more parts than its original. */
	static FString DescribeLostValues(const FSavedValues& Written, const AKRBuildable* Copy, const TArray<AKRBuildable*>& Copies)
	{
		// Drops the values whose path the original lacks, so extra parts of the copy do not count.
		// A path that the copy lacks is still in Written and is reported.
		return DescribeDifferences(
			Written, GetValuesWithinGroup(Copy, Copies).FilterByPredicate([&Written](const auto& Value) { return Written.Contains(Value.Key); }));
	}

	/** The number of objects by the name of their class. */
	using FObjectCounts = std::map<FString, int32>;

	/** Counts the objects that a save of the world would contain. */
	static FObjectCounts CountSavedObjects(UWorld* World)
	{
		TArray<UObject*> Roots, Objects;
		// Starts from the same roots as a save does, so objects that merely exist in memory but
		// would not be saved stay out of the counts.
		UKRSaveSession::Get(World)->GenerateRootSet(World->PersistentLevel, Roots);
		UKRSaveSession::CollectObjects(World, nullptr, Roots, Objects);
		FObjectCounts Counts;
		for (const UObject* const Object : Objects)
		{
			// A class that is not in the map yet starts at 0.
			++Counts[Object->GetClass()->GetName()];
		}
		return Counts;
	}

	// Compares the counts by class: 2 before and 5 after give "3 of" that class, and 5 before and
	// 2 after give -3. It walks through After, so a class that has vanished altogether gives no
	// line. Equal counts give an empty text.
	static FString DescribeGrowth(const FObjectCounts& Before, const FObjectCounts& After)
	{
		FString Lines;
		for (const auto& [Class, Num] : After)
		{
			const auto Earlier = Before.find(Class);
			if (const int32 Growth = Num - (Earlier == Before.end() ? 0 : Earlier->second))
			{
				Lines += FString::Printf(TEXT("%d of %s\n"), Growth, *Class);
			}
		}
		return Lines;
	}

	/** Returns what the buildings are like when they have just begun play: one line for each value. */
	static TArray<FString> DescribeCopies(const TArray<AKRBuildable*>& Copies)
	{
		TArray<FString> Lines;
		for (int32 Index = 0; Index < Copies.Num(); ++Index)
		{
			const AKRBuildable& Copy = *Copies[Index];
			// The index is part of each line, so two descriptions match only if the buildings come
			// in the same order.
			const FString Name = FString::Printf(TEXT("%d %s "), Index, *Copy.GetClass()->GetName());
			Lines.Add(FString::Printf(TEXT("%s at %s: hidden %d, collides %d, dormancy %d, has begun play %d"), *Name, *Copy.GetActorTransform().ToString(),
				Copy.IsHidden(), Copy.GetActorEnableCollision(), int32(Copy.NetDormancy), Copy.HasActorBegunPlay()));
			for (const UActorComponent* const Part : Copy.GetComponents())
			{
				const UPrimitiveComponent* const Primitive = Cast<UPrimitiveComponent>(Part);
				// A part that is no primitive has no collision setting and shows -1, which differs
				// from each real setting.
				Lines.Add(FString::Printf(TEXT("%s%s: registered %d, replicates %d, ticks %d, collision %d"), *Name, *Part->GetClass()->GetName(),
					Part->IsRegistered(), Part->GetIsReplicated(), Part->IsComponentTickEnabled(), Primitive ? int32(Primitive->GetCollisionEnabled()) : -1));
			}
			for (const auto& [Path, Value] : GetValuesWithinGroup(&Copy, Copies))
			{
				Lines.Add(Name + Path + TEXT(": ") + Value);
			}
		}
		return Lines;
	}

	// Compares classes exactly, so a building of a derived class is not taken. Returns the first
	// match, or null if there is none, since building one class can spawn others beside it.
	static AKRBuildable* FindOfClass(const TArray<AKRBuildable*>& Buildings, const UClass* Class)
	{
		AKRBuildable* const* const Found = Buildings.FindByPredicate([Class](const AKRBuildable* Building) { return Building->GetClass() == Class; });
		return Found ? *Found : nullptr;
	}

	// Returns the size of one box around all visible meshes of the buildings, in world axes.
	// Meshes drawn as instances have no component of their own to ask, so they are added from the
	// instance data. If nothing is visible, the size is zero.
	static FVector GetVisibleSize(const TArray<AKRBuildable*>& Buildings)
	{
		FBox Bounds(ForceInit);
		for (AKRBuildable* const Building : Buildings)
		{
			for (const UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>(Building))
			{
				// A proxy hides itself when an instance draws its mesh.
				if (!Mesh->bHiddenInGame && (Mesh->IsVisible() || Mesh->IsA<UKRColoredInstanceMeshProxy>()))
				{
					Bounds += Mesh->CalcBounds(Mesh->GetComponentTransform()).GetBox();
				}
			}
			if (IAbstractInstanceInterface::Execute_DoesContainLightweightInstances(Building))
			{
				for (const FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData(Building))
				{
					// The instance's transform is relative to the building, so it applies first
					// and the building's place in the world second.
					Bounds += Instance.StaticMesh->GetBoundingBox().TransformBy(Instance.RelativeTransform * Building->GetActorTransform());
				}
			}
		}
		return Bounds.GetSize();
	}

	/** Returns the size of the buildings that the hologram shows, without the frame around them. */
	static FVector GetPreviewSize(const AKRHologram* Hologram)
	{
		FBox Bounds(ForceInit);
		for (const UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>(Hologram))
		{
			// Meshes that hang directly on the root are the frame; those of the previewed
			// buildings hang deeper.
			if (Mesh->ComponentHasTag(AKRHologram::HOLOGRAM_MESH_TAG) && Mesh->GetAttachParent() != Hologram->GetRootComponent())
			{
				Bounds += Mesh->CalcBounds(Mesh->GetComponentTransform()).GetBox();
			}
		}
		return Bounds.GetSize();
	}
};

/** Puts all buildings that are spawned from now on into the designer, and lists them. The returned delegate ends that when it is removed. */
static FDelegateHandle PutNewBuildingsInto(FTestWorld& World, AKRBuildableBlueprintDesigner* Designer, TArray<AKRBuildable*>& Buildings)
{
	// Runs before the new actor is initialized, so a building knows its designer by the time it
	// begins play. The delegate keeps a reference to the list, which therefore has to live until
	// the delegate is removed.
	return World->AddOnActorPreSpawnInitialization(FOnActorSpawned::FDelegate::CreateLambda(
		[Designer, &Buildings](AActor* Actor)
		{
			if (AKRBuildable* const Building = Cast<AKRBuildable>(Actor))
			{
				Building->SetInsideBlueprintDesigner(Designer);
				Buildings.Add(Building);
			}
		}));
}

// Takes each class of this slice through one blueprint and clears the site between the steps, so
// that counts and places of one step do not disturb the next. Classes that the designer excludes
// are skipped.
TEST_P(BlueprintSweep, EveryBuildingClassIsPreviewedAndCopied)
{
	FTestWorld& World = Open();
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(World.Get());
	AKRBuildableBlueprintDesigner* const Designer = SpawnBuilding<AKRBuildableBlueprintDesigner>(
		World, TEXT("Blueprints/Build_DraftingYard"), FVector(30000, 0, 0));
	const auto DismantleAll = [&]
	{
		for (AKRBuildable* const Building : FindStandingBuildings(World))
		{
			// The designer stays, because the buildings of all later classes go into it.
			if (Building != Designer)
			{
				IKRDismantleInterface::Execute_Dismantle(Building);
			}
		}
		// Leaves time for dismantled buildings to go, so that they do not enter the next count.
		Advance(2.5, 0.1f);
	};

	ATestBuildGun* const Gun = ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn()));

	for (UClass* const Class : TakeSlice(BuildingClasses))
	{
		SCOPED_TRACE(testing::PrintToString(Class->GetName()));
		if (Blueprints.mBlacklistedDesignerBuildables.ContainsByPredicate([Class](const UClass* Excluded) { return Class->IsChildOf(Excluded); }))
		{
			continue;
		}
		// Outside a designer, the actor of a lightweight would not last.
		TArray<AKRBuildable*> Originals;
		const FDelegateHandle Handle = PutNewBuildingsInto(World, Designer, Originals);
		const bool bIsBuilt = IsValid(Build(World, Class, Site));
		// Has to come before the continue below, as the delegate refers to Originals, which ends
		// with this pass of the loop. It also keeps the later copies out of the designer.
		World->RemoveOnActorPreSpawnInitialization(Handle);
		if (!bIsBuilt)
		{
			continue; // The sweep of all buildings reports it.
		}
		Advance(0.2);

		FLogLines Log;
		FBlueprintRecord Record;
		Record.BlueprintName = Class->GetName();
		FBlueprintHeader Header;
		ASSERT_TRUE(Blueprints.WriteBlueprintToArchive(Record, FTransform(Site), Originals, FIntVector(8), Header));
		UKRBlueprintDescriptor* const Descriptor = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
		// The values are read now, while the originals stand; the preview is compared with this
		// record.
		const FSavedValues Written = GetValuesWithinGroup(FindOfClass(Originals, Class), Originals);
		Tick();

		TArray<AKRBuildable*> Previews, Copies;
		Blueprints.LoadStoredBlueprint(Descriptor, FTransform::Identity, Previews, true);
		// Stops here if buildings are missing, because the comparison below looks one up by its
		// class and uses it.
		ASSERT_EQ(Previews.Num(), Originals.Num());
		EXPECT_EQ(DescribeLostValues(Written, FindOfClass(Previews, Class), Previews), FString());

		// The preview shows neither how a player has turned a lamp nor the bend of a belt's bounds.
		Descriptor->SetRecipeRequirementsAreMet(true);
		Gun->GetBuildState()->SetActiveBlueprintDescriptor(Descriptor);
		const FVector Size = GetVisibleSize(Originals);
		const FVector PreviewSize = GetPreviewSize(Gun->Hold(TEXT("Blueprints/Recipe_Blueprint")));
		// Allows each axis to differ by a third of the longest side: a building of 900 by 300 by
		// 300 may be off by 300 on any axis.
		EXPECT_LE((PreviewSize - Size).GetAbsMax(), Size.GetMax() / 3) << testing::PrintToString(PreviewSize.ToString() + TEXT(" is not ") + Size.ToString());

		DismantleAll();
		// A building that is newly built at the place of the later copy sets the measure, since a
		// building can bring further saved objects with it. The copy then has to add the same
		// number of each class.
		const FObjectCounts BeforeBuilding = CountSavedObjects(World);
		Build(World, Class, Site + CopyOffset);
		Advance(1.0, 0.1f);
		const FString NewObjects = DescribeGrowth(BeforeBuilding, CountSavedObjects(World));

		DismantleAll();
		// Counted anew, because dismantling the first building may leave objects behind that the
		// earlier count did not have.
		const FObjectCounts BeforeCopying = CountSavedObjects(World);
		Blueprints.LoadStoredBlueprint(Descriptor, FTransform(Site + CopyOffset), Copies);
		ASSERT_EQ(Copies.Num(), Originals.Num());
		Advance(1.0, 0.1f);
		// Looked at after the copies have been in the world for a second, so warnings from their
		// first ticks count as well.
		EXPECT_EQ(DescribeWarnings(Log), FString());
		EXPECT_EQ(DescribeGrowth(BeforeCopying, CountSavedObjects(World)), NewObjects) << "A copy brings what a new building has.";
		DismantleAll();
	}
}

// Loads a large blueprint in one go for the expected state, removes it, and has PlaceBlueprint
// build the same one at the same place. Both states are described right after placing, before time
// can change them. Order, transforms, parts and saved objects must agree.
TEST_P(BlueprintSweep, ABlueprintThatIsBuiltOverSeveralFramesIsTheSameAsOneThatIsBuiltAtOnce)
{
	FTestWorld& World = Open();
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(World.Get());
	AKRBuildableBlueprintDesigner* const Designer = SpawnBuilding<AKRBuildableBlueprintDesigner>(
		World, TEXT("Blueprints/Build_DraftingYard"), FVector(30000, 0, 0));
	TArray<AKRBuildable*> Originals;
	const FDelegateHandle Handle = PutNewBuildingsInto(World, Designer, Originals);
	int32 NumSites = 0;
	// Three of each class make the blueprint large enough that its placement does not fit into one
	// frame, which the test checks further down.
	for (int32 Round = 0; Round < 3; ++Round)
	{
		for (UClass* const Class : TakeSlice(BuildingClasses))
		{
			const auto Excludes = [Class](const UClass* Excluded) { return Class->IsChildOf(Excluded); };
			if (!Blueprints.mBlacklistedDesignerBuildables.ContainsByPredicate(Excludes) && !StandsOnResource(Class))
			{
				// Ten sites to a row, 4000 units apart: site 23 lies 3 steps along X and 2 along
				// Y, at 12000 and 8000 from Site.
				Build(World, Class, Site + FVector(NumSites % 10, NumSites / 10, 0) * 4000.0);
				++NumSites;
			}
		}
	}
	// Belts, pipes and wires link buildings of one frame with those of another.
	for (int32 Index = 0; Index < 8; ++Index)
	{
		// These lines stand at -1 along Y, one row before the grid, which starts at 0.
		ASampleFactory* const Line = World->SpawnActor<ASampleFactory>(
			LoadContentClass(TEXT("/Tests/Blueprints/WashLine")), FTransform(Site + FVector(Index, -1, 0) * 4000.0));
		EXPECT_TRUE(Line->Build());
		// The actor has done its work once its buildings stand, and they stay in Originals without
		// it.
		Line->Destroy();
	}
	World->RemoveOnActorPreSpawnInitialization(Handle);
	Advance(0.2);
	// Some buildings may have gone since they were listed, for instance when a later one took
	// their place, and the blueprint is to hold just those that stand.
	Originals.RemoveAll([](const AKRBuildable* Building) { return !IsValid(Building) || Building->GetIsDismantled(); });

	FBlueprintRecord Record;
	Record.BlueprintName = TEXT("Everything");
	FBlueprintHeader Header;
	ASSERT_TRUE(Blueprints.WriteBlueprintToArchive(Record, FTransform(Site), Originals, FIntVector(8), Header));
	UKRBlueprintDescriptor* const Descriptor = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
	Tick();
	const auto DismantleAll = [this](const TArray<AKRBuildable*>& Buildings)
	{
		for (AKRBuildable* const Building : Buildings)
		{
			IKRDismantleInterface::Execute_Dismantle(Building);
		}
		Advance(12, 0.1f); // The placement goes with the last building, when that has dissolved.
	};
	// Clears the site, because both placements use the same transform as the originals.
	DismantleAll(Originals);

	const auto SpawnProxy = [&]
	{
		// Spawned deferred, so that the proxy has its blueprint before it begins play. The first
		// placement finishes it after loading the copies, whereas PlaceBlueprint is given one that
		// is still unfinished.
		auto* const Proxy = World->SpawnActorDeferred<AKRBlueprintProxy>(AKRBlueprintProxy::StaticClass(), FTransform(Site));
		Proxy->SetBlueprint(Descriptor, FBox(FVector(-1), FVector(1)));
		return Proxy;
	};
	TArray<AKRBuildable*> Copies;
	AKRBlueprintProxy* const Proxy = SpawnProxy();
	Blueprints.LoadStoredBlueprint(Descriptor, FTransform(Site), Copies, false, nullptr, nullptr, nullptr, Proxy);
	Proxy->FinishSpawning(FTransform(Site));
	const TArray<FString> Expected = DescribeCopies(Copies);
	const FObjectCounts ExpectedObjects = CountSavedObjects(World);
	// Lightweights are held by class and index, so they are removed through the subsystem and not
	// as actors. The loops run over copies of the lists, so a removal that changes the proxy's own
	// lists cannot upset them.
	for (const FBuildableClassLightweightIndices& Entry : TArray<FBuildableClassLightweightIndices>(Proxy->GetLightweightClassAndIndices()))
	{
		for (const int32 Index : TArray<int32>(Entry.Indices))
		{
			LightweightsOf(World).RemoveByInstanceIndex(Entry.BuildableClass, Index);
		}
	}
	DismantleAll(Copies);

	TArray<FString> Actual;
	FObjectCounts ActualObjects;
	const auto OnPlaced = [&](const TArray<AKRBuildable*>& Buildings)
	{
		// Replaces the dismantled copies of the first placement, whose pointers must not be used
		// any more.
		Copies = Buildings;
		Actual = DescribeCopies(Buildings);
		ActualObjects = CountSavedObjects(World);
	};
	ASSERT_TRUE(Blueprints.PlaceBlueprint(Descriptor, FTransform(Site), nullptr, nullptr, nullptr, *SpawnProxy(), OnPlaced));
	// OnPlaced fills Actual, so an empty list shows that the placement is still going on when the
	// call returns.
	EXPECT_TRUE(Actual.IsEmpty()) << "All are built in one frame.";
	Advance(2);
	// Has to hold before the loop, which reads both lists by the same index.
	ASSERT_EQ(Actual.Num(), Expected.Num());
	for (int32 Index = 0; Index < Expected.Num(); ++Index)
	{
		EXPECT_EQ(Actual[Index], Expected[Index]);
	}
	EXPECT_EQ(DescribeGrowth(ExpectedObjects, ActualObjects), FString());
	for (const AKRBuildable* const Copy : Copies)
	{
		// By now some copies may have become lightweights and lost their actor, and those are
		// passed over. The others must replicate just as the defaults of their class say.
		EXPECT_TRUE(!IsValid(Copy) || Copy->GetIsReplicated() == GetDefault<AActor>(Copy->GetClass())->GetIsReplicated())
			<< testing::PrintToString(Copy->GetName());
	}
}

// One instance for each slice, from 0 up to but not including NumSweepSlices, so that the slices
// can run in parallel processes.
INSTANTIATE_TEST_SUITE_P(Slice, BlueprintSweep, testing::Range(0, NumSweepSlices));
