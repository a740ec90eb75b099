/*
 * Turns on replication for the base test actor, gives it a bare scene root and registers its
 * number as a replicated property.
 */
#include "GraphTypes.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(GraphTypes)

ATestRoamer::ATestRoamer()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
}

void ATestRoamer::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(ATestRoamer, Number);
}
