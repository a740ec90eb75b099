/*
 * When play begins, drops the actor's stack into the world as a spawned pickup at its own position
 * and rotation.
 */
#include "Inventory/QAPickableItem.h"

#include "Inventory/KRItemPickup_Spawnable.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( QAPickableItem )

AQAPickableItem::AQAPickableItem() { PrimaryActorTick.bCanEverTick = true; }

void AQAPickableItem::BeginPlay()
{
	Super::BeginPlay();
	AKRItemPickup_Spawnable::CreateItemDrop( nullptr, GetWorld(), Stack, GetActorLocation(), GetActorRotation() );
}
