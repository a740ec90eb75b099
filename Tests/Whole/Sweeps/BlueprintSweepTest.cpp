#include "AbstractInstanceInterface.h"
#include "Blueprints.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/StaticMesh.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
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

	/**
	 * Returns the saved values of a building. Links within the group name the other building by its place in the group, so that they are the same in a copy.
	 * The others are left out, because a copy has no links to the outside.
	 */
	static FSavedValues GetValuesWithinGroup(const AKRBuildable* Building, const TArray<AKRBuildable*>& Group)
	{
		FSavedValues Values;
		for (const auto& [Path, SavedValue] : GetSavedValues(Building))
		{
			FString Value = SavedValue;
			for (int32 Index = 0; Index < Group.Num() && Value.Contains(TEXT("PersistentLevel")); ++Index)
			{
				for (const TCHAR* const End : { TEXT("'"), TEXT(".") })
				{
					Value.ReplaceInline(*(Group[Index]->GetPathName() + End), *FString::Printf(TEXT("Building %d%s"), Index, End));
				}
			}
			if (!Value.Contains(TEXT("PersistentLevel")) && Value != TEXT("None"))
			{
				Values.Add(Path, Value);
			}
		}
		return Values;
	}

	/** Returns one line for each value that the copy does not share. A copy that has not begun play may have more parts than its original. */
	static FString DescribeLostValues(const FSavedValues& Written, const AKRBuildable* Copy, const TArray<AKRBuildable*>& Copies)
	{
		return DescribeDifferences(
			Written, GetValuesWithinGroup(Copy, Copies).FilterByPredicate([&Written](const auto& Value) { return Written.Contains(Value.Key); }));
	}

	/** The number of objects by the name of their class. */
	using FObjectCounts = std::map<FString, int32>;

	/** Counts the objects that a save of the world would contain. */
	static FObjectCounts CountSavedObjects(UWorld* World)
	{
		TArray<UObject*> Roots, Objects;
		UKRSaveSession::Get(World)->GenerateRootSet(World->PersistentLevel, Roots);
		UKRSaveSession::CollectObjects(World, nullptr, Roots, Objects);
		FObjectCounts Counts;
		for (const UObject* const Object : Objects)
		{
			++Counts[Object->GetClass()->GetName()];
		}
		return Counts;
	}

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

	static AKRBuildable* FindOfClass(const TArray<AKRBuildable*>& Buildings, const UClass* Class)
	{
		AKRBuildable* const* const Found = Buildings.FindByPredicate([Class](const AKRBuildable* Building) { return Building->GetClass() == Class; });
		return Found ? *Found : nullptr;
	}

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
			if (Mesh->ComponentHasTag(AKRHologram::HOLOGRAM_MESH_TAG) && Mesh->GetAttachParent() != Hologram->GetRootComponent())
			{
				Bounds += Mesh->CalcBounds(Mesh->GetComponentTransform()).GetBox();
			}
		}
		return Bounds.GetSize();
	}
};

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
			if (Building != Designer)
			{
				IKRDismantleInterface::Execute_Dismantle(Building);
			}
		}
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
		const FDelegateHandle Handle = World->AddOnActorPreSpawnInitialization(FOnActorSpawned::FDelegate::CreateLambda(
			[&](AActor* Actor)
			{
				if (AKRBuildable* const Building = Cast<AKRBuildable>(Actor))
				{
					Building->SetInsideBlueprintDesigner(Designer);
					Originals.Add(Building);
				}
			}));
		const bool bIsBuilt = IsValid(Build(World, Class, Site));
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
		const FSavedValues Written = GetValuesWithinGroup(FindOfClass(Originals, Class), Originals);
		Tick();

		TArray<AKRBuildable*> Previews, Copies;
		Blueprints.LoadStoredBlueprint(Descriptor, FTransform::Identity, Previews, true);
		ASSERT_EQ(Previews.Num(), Originals.Num());
		EXPECT_EQ(DescribeLostValues(Written, FindOfClass(Previews, Class), Previews), FString());

		// The preview shows neither how a player has turned a lamp nor the bend of a belt's bounds.
		Descriptor->SetRecipeRequirementsAreMet(true);
		Gun->GetBuildState()->SetActiveBlueprintDescriptor(Descriptor);
		const FVector Size = GetVisibleSize(Originals);
		const FVector PreviewSize = GetPreviewSize(Gun->Hold(TEXT("Blueprints/Recipe_Blueprint")));
		EXPECT_LE((PreviewSize - Size).GetAbsMax(), Size.GetMax() / 3) << testing::PrintToString(PreviewSize.ToString() + TEXT(" is not ") + Size.ToString());

		DismantleAll();
		const FObjectCounts BeforeBuilding = CountSavedObjects(World);
		Build(World, Class, Site + CopyOffset);
		Advance(1.0, 0.1f);
		const FString NewObjects = DescribeGrowth(BeforeBuilding, CountSavedObjects(World));

		DismantleAll();
		const FObjectCounts BeforeCopying = CountSavedObjects(World);
		Blueprints.LoadStoredBlueprint(Descriptor, FTransform(Site + CopyOffset), Copies);
		ASSERT_EQ(Copies.Num(), Originals.Num());
		Advance(1.0, 0.1f);
		EXPECT_EQ(DescribeWarnings(Log), FString());
		EXPECT_EQ(DescribeGrowth(BeforeCopying, CountSavedObjects(World)), NewObjects) << "A copy brings what a new building has.";
		DismantleAll();
	}
}

INSTANTIATE_TEST_SUITE_P(Slice, BlueprintSweep, testing::Range(0, NumSweepSlices));
