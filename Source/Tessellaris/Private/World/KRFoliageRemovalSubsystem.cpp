#include "World/KRFoliageRemovalSubsystem.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "KRWorldSettings.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliageRemovalSubsystem)

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mFoliageRemovalSubsystem );
}

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mFoliageRemovalSubsystem );
}

bool AKRFoliageRemovalSubsystem::HasIdentifier( const UHierarchicalInstancedStaticMeshComponent* component, TSubclassOf<UKRFoliageIdentifier> identifier )
{
	return IsValid( component ) && UKRFoliageResourceUserData::MeshHasIdentifier( component->GetStaticMesh(), identifier );
}

bool AKRFoliageRemovalSubsystem::GetLookAtFoliage( const FVector& start, const FVector& end, TSubclassOf<UKRFoliageIdentifier> identifier,
	UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation ) const
{
	// TODO(World): search the foliage components. Until levels have foliage, there is none to find.
	return false;
}

bool AKRFoliageRemovalSubsystem::GetFoliageWithinRadius(
	const FVector& location, float radius, TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>>& out_instances )
{
	// TODO(World): search the foliage components. Until levels have foliage, there is none to find.
	return false;
}

bool AKRFoliageRemovalSubsystem::RemoveFoliageInstances(
	APlayerController* player, UHierarchicalInstancedStaticMeshComponent* component, const TArray<int32>& instances, TArray<FTransform>* out_transforms )
{
	// TODO(World): remove the instances, and record the removal for saves and clients.
	return false;
}
