#include "Rendering/KRColoredInstanceManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRColoredInstanceManager)

void UKRColoredInstanceManager::SetupInstanceList( UStaticMeshComponent* source, uint8 numCustomDataFloats )
{
	// TODO(Rendering): take over the source's rendering flags and draw distances.
	mInstanceComponent = NewObject<UHierarchicalInstancedStaticMeshComponent>( GetOuter() );
	mInstanceComponent->SetupAttachment( this );
	mInstanceComponent->SetStaticMesh( source->GetStaticMesh() );
	mInstanceComponent->OverrideMaterials = source->OverrideMaterials;
	mInstanceComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mInstanceComponent->SetNumCustomDataFloats( numCustomDataFloats );
	mInstanceComponent->RegisterComponent();
}
