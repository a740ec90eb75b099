/*
 * Checks that building meshes drawn as shared coloured instances stay in step with the proxies
 * they stand for. The tests open a world, spawn buildings and take their proxy components;
 * mInstanceManager leads from there to the instanced component that does the drawing, and
 * mInstanceHandle holds the index into it. Most expectations are read from that component's own
 * transforms and float array, so a handle that points at a neighbour's instance is noticed.
 */
#include "Buildables/KRBuildable.h"
#include "Buildings.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Factory/KRFactoryCustomization.h"
#include "KRGameState.h"
#include "Materials/MaterialInterface.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SeedOf.h"

using ColoredInstances = FBuildingFixture;

TEST_F(ColoredInstances, EachHandleFollowsItsInstanceThroughRandomChanges)
{
	FTestWorld& World = Open();
	TArray<UKRColoredInstanceMeshProxy*> Proxies;
	for (int32 Index = 0; Index < 8; ++Index)
	{
		AKRBuildable* const Building = SpawnBuilding<AKRBuildable>(World, TEXT("Buildables/Build_Depot"), FVector(Index * 2000, 0, 0));
		Proxies.Add(Building->FindComponentByClass<UKRColoredInstanceMeshProxy>());
		// A registered component that is not movable would refuse the SetWorldLocation calls
		// below.
		Proxies.Last()->SetMobility(EComponentMobility::Movable);
		Proxies.Last()->SetInstanced(true);
		ASSERT_TRUE(Proxies.Last()->IsInstanced());
	}
	// The depots are of one class and share a manager, so the first proxy leads to the component
	// for the whole group.
	const UHierarchicalInstancedStaticMeshComponent* const Instances = Proxies[0]->mInstanceManager->GetInstanceComponent();

	FRandomStream Random(SeedOf(5));
	for (int32 Step = 0; Step < 300; ++Step)
	{
		UKRColoredInstanceMeshProxy* const Changed = Proxies[Random.RandRange(0, 7)];
		const bool bHidden = Random.RandRange(0, 3) == 0;
		const bool bWanted = Random.RandRange(0, 3) != 0;
		Changed->GetOwner()->SetActorHiddenInGame(bHidden);
		Changed->SetInstanced(bWanted);
		// Hiding the owner wins over the request: a proxy asked to be instanced while its owner is
		// hidden must report false.
		ASSERT_EQ(Changed->IsInstanced(), bWanted && !bHidden);
		// The step number differs in each round, so a place or float left over from an earlier
		// step cannot pass for a new one.
		Changed->SetWorldLocation(FVector(Step, 0, 100));
		FFactoryCustomizationData Paint;
		Paint.Data = { float(Step) };
		Changed->SetCustomizationData(Paint);
		Changed->SetCustomDataFloat(13, float(Step));

		int32 NumInstanced = 0;
		for (const UKRColoredInstanceMeshProxy* const Proxy : Proxies)
		{
			FTransform Transform;
			// An invalid index returns false, which skips proxies that have no instance at the
			// moment. The last argument asks for world space, to match GetComponentLocation.
			if (Instances->GetInstanceTransform(Proxy->mInstanceHandle.HandleID, Transform, true))
			{
				++NumInstanced;
				ASSERT_TRUE(Transform.GetLocation().Equals(Proxy->GetComponentLocation()));
				// The floats lie in one flat array, 20 to an instance, so handle 3 starts at float
				// 60.
				const float* const Floats = &Instances->PerInstanceSMCustomData[Proxy->mInstanceHandle.HandleID * 20];
				ASSERT_EQ(Floats[0], Proxy->GetInstanceCustomData()[0]);
				ASSERT_EQ(Floats[13], Proxy->GetCustomPrimitiveDataFloat(13));
			}
		}
		// An instance left behind without a proxy would raise this count above the number found
		// through the handles.
		ASSERT_EQ(Instances->GetInstanceCount(), NumInstanced);
	}
}

static UKRColoredInstanceMeshProxy* SpawnPane(UWorld* World)
{
	return SpawnBuilding(World, TEXT("/Tests/Rendering/Build_Window"))->FindComponentByClass<UKRColoredInstanceMeshProxy>();
}

TEST_F(ColoredInstances, AListTakesItsDistancesFromItsFirstProxy)
{
	// Set before the world opens, so that the factor already holds when the first pane sets up its
	// list.
	SetConsoleVariable(TEXT("r.FactoryRenderFactor"), TEXT("2"));
	FTestWorld& World = Open();
	const UHierarchicalInstancedStaticMeshComponent* const Panes = SpawnPane(World)->mInstanceManager->GetInstanceComponent();
	EXPECT_EQ(Panes->InstanceStartCullDistance, 38000);
	EXPECT_EQ(Panes->InstanceEndCullDistance, 40000);
	EXPECT_EQ(Panes->WorldPositionOffsetDisableDistance, 5000);

	const AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"));
	EXPECT_EQ(Depot->FindComponentByClass<UKRColoredInstanceMeshProxy>()->mInstanceManager->GetInstanceComponent()->InstanceEndCullDistance, 0);
}

TEST_F(ColoredInstances, AMeshThatNeedsIndirectLightIsInstancedOnlyWhileThatIsOff)
{
	UKRColoredInstanceMeshProxy* const Pane = SpawnPane(Open());
	Pane->mBlockInstancingWithLumen = true;
	for (const bool bAllowed : { true, false })
	{
		SetConsoleVariable(TEXT("r.Lumen.DiffuseIndirect.Allow"), bAllowed ? TEXT("1") : TEXT("0"));
		// Switching off first makes the next call decide afresh under the new console value.
		Pane->SetInstanced(false);
		Pane->SetInstanced(true);
		EXPECT_EQ(Pane->IsInstanced(), !bAllowed);
		// The component draws itself exactly when no instance does, or the pane would appear twice
		// or not at all.
		EXPECT_EQ(Pane->IsVisible(), bAllowed);
	}
}

TEST_F(ColoredInstances, ScalabilityMaterialsAreSwappedInAndOutWithoutLosingInstances)
{
	UKRColoredInstanceManager* const Manager = SpawnPane(Open())->mInstanceManager;
	const UHierarchicalInstancedStaticMeshComponent* const Panes = Manager->GetInstanceComponent();
	// The order covers a change in each direction and a repeated call.
	for (const bool bPlain : { false, true, true, false })
	{
		Manager->UpdateScalabilityMaterials(bPlain);
		EXPECT_EQ(Panes->GetMaterial(1)->GetName(), bPlain ? TEXT("Mat_GlassPlain") : TEXT("Mat_Glass"));
		EXPECT_TRUE(Panes->IsRegistered() && Panes->GetInstanceCount() == 1);
	}
}

TEST_F(ColoredInstances, AnInstanceStaysLitOrDarkWhenItIsColouredAnew)
{
	UKRColoredInstanceMeshProxy* const Pane = SpawnPane(Open());
	for (const float HasPower : { 0.f, 1.f })
	{
		Pane->SetHasPowerData(HasPower);
		// Recolouring writes to the same float array that holds the power value, which has to
		// survive it.
		Pane->mInstanceManager->UpdateMaterialColors();
		EXPECT_EQ(Pane->mInstanceManager->GetInstanceComponent()->PerInstanceSMCustomData[KRCustomDataIndex::HasPower], HasPower);
	}
}

TEST_F(ColoredInstances, AChangedColourSlotReachesTheInstancesThatUseIt)
{
	FTestWorld& World = Open();
	const UKRColoredInstanceMeshProxy* const Pane = SpawnPane(World);
	const struct
	{
		const TCHAR* Finish;
		bool bKeepsColor;
	} Cases[] = { { nullptr, true }, { TEXT("Customization/Finish_Gloss"), true }, { TEXT("Customization/Finish_Tinned"), false } };
	for (const auto& Case : Cases)
	{
		FFactoryCustomizationColorSlot Slot;
		Slot.PrimaryColor = FLinearColor(0.125f, 0.f, 0.f);
		Slot.SecondaryColor = FLinearColor(0.375f, 0.f, 0.f);
		Slot.PaintFinish = Case.Finish ? LoadContentClass(Case.Finish) : nullptr;
		AKRGameState::Get(World.Get())->Server_SetBuildingColorDataForSlot(Pane->mInstanceHandle.ColorIndex, Slot);
		Advance(0.5);

		const TArray<float>& Floats = Pane->mInstanceManager->GetInstanceComponent()->PerInstanceSMCustomData;
		// The two reds differ, so a finish that keeps the slot's colours gives 0.125 and 0.375,
		// while one that replaces them must leave both floats equal. The lone pane has index 0, so
		// no offset is needed.
		EXPECT_EQ(Floats[0] == 0.125f && Floats[3] == 0.375f, Case.bKeepsColor);
		EXPECT_EQ(Floats[0] == Floats[3], !Case.bKeepsColor);
		EXPECT_EQ(Floats[9] == 0.f && Floats[10] == 1.f, !Case.Finish);
	}
}
