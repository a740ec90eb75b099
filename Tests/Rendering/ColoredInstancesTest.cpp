/*
 * Puts eight buildings through 300 random changes of visibility, instancing, place and paint, and
 * checks after each one that all handles still lead to the right instances. The proxies are
 * compared with one instance component, taken from the first of them, so adding or removing one
 * instance could upset the handles of the others. The fixed seed repeats the same changes in each
 * run.
 */
#include "Buildables/KRBuildable.h"
#include "Buildings.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

using ColoredInstances = FBuildingFixture;

TEST_F(ColoredInstances, EachHandleFollowsItsInstanceThroughRandomChanges)
{
	FTestWorld& World = Open();
	TArray<UKRColoredInstanceMeshProxy*> Proxies;
	for (int32 Index = 0; Index < 8; ++Index)
	{
		AKRBuildable* const Building = SpawnBuilding<AKRBuildable>(World, TEXT("Buildables/Build_Depot"), FVector(Index * 2000, 0, 0));
		Proxies.Add(Building->FindComponentByClass<UKRColoredInstanceMeshProxy>());
		Proxies.Last()->SetMobility(EComponentMobility::Movable);
		Proxies.Last()->SetInstanced(true);
		ASSERT_TRUE(Proxies.Last()->IsInstanced());
	}
	const UHierarchicalInstancedStaticMeshComponent* const Instances = Proxies[0]->mInstanceManager->GetInstanceComponent();

	FRandomStream Random(5);
	for (int32 Step = 0; Step < 300; ++Step)
	{
		UKRColoredInstanceMeshProxy* const Changed = Proxies[Random.RandRange(0, 7)];
		const bool bHidden = Random.RandRange(0, 3) == 0;
		const bool bWanted = Random.RandRange(0, 3) != 0;
		Changed->GetOwner()->SetActorHiddenInGame(bHidden);
		Changed->SetInstanced(bWanted);
		ASSERT_EQ(Changed->IsInstanced(), bWanted && !bHidden);
		// The step number gives the changed proxy a place and a paint that no other proxy has, so
		// mixed-up instances are noticed.
		Changed->SetWorldLocation(FVector(Step, 0, 100));
		FFactoryCustomizationData Paint;
		Paint.Data = { float(Step) };
		Changed->SetCustomizationData(Paint);

		int32 NumInstanced = 0;
		for (const UKRColoredInstanceMeshProxy* const Proxy : Proxies)
		{
			FTransform Transform;
			if (Instances->GetInstanceTransform(Proxy->mInstanceHandle.HandleID, Transform, true))
			{
				++NumInstanced;
				ASSERT_TRUE(Transform.GetLocation().Equals(Proxy->GetComponentLocation()));
				// Each instance owns 20 values in a row: those of handle 3 begin at 60.
				ASSERT_EQ(Instances->PerInstanceSMCustomData[Proxy->mInstanceHandle.HandleID * 20], Proxy->GetInstanceCustomData()[0]);
			}
		}
		ASSERT_EQ(Instances->GetInstanceCount(), NumInstanced);
	}
}
