/*
 * An actor whose root is a skeletal mesh component and whose mesh is replicated: when
 * ReplicatedMesh arrives, its notification puts the mesh on the component.
 */
#include "Animation/SkeletalMeshActor.h"

#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SkeletalMeshActor)

ASkeletalMeshActor::ASkeletalMeshActor(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// Saved actors find their component by this name, so changing it would lose their settings.
	SkeletalMeshComponent = CreateDefaultSubobject<USkeletalMeshComponent>(TEXT("SkeletalMeshComponent0"));
	RootComponent = SkeletalMeshComponent;
}

void ASkeletalMeshActor::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(ASkeletalMeshActor, ReplicatedMesh);
}

void ASkeletalMeshActor::OnRep_ReplicatedMesh() { SkeletalMeshComponent->SetSkeletalMesh(ReplicatedMesh); }
