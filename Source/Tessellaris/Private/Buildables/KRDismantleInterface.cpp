/*
 * Puts the refund of a dismantled actor into a crate in the world. The first function asks the
 * actor for the place and hands over to the second, which can also be called directly when the
 * location is known.
 */
#include "Buildables/KRDismantleInterface.h"

#include "Character/KRCharacterPlayer.h"

#include "Inventory/KRCrate.h"
#include "Inventory/KRItemPickup_Spawnable.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDismantleInterface )

void FDismantleHelpers::DropRefundOnGround( AActor* dismantleActor, const FVector& aimHitLocation, const TArray<FInventoryStack>& refund )
{
	// The Execute_ call below requires an actor that implements the interface.
	check( dismantleActor && dismantleActor->GetClass()->ImplementsInterface( UKRDismantleInterface::StaticClass() ) );
	float Radius = 0.f;
	const FVector Location = IKRDismantleInterface::Execute_GetRefundSpawnLocationAndArea( dismantleActor, aimHitLocation, Radius );
	DropRefundOnGroundNoActor( dismantleActor->GetWorld(), Location, dismantleActor, refund );
}

void FDismantleHelpers::DropRefundOnGroundNoActor( UWorld* world, const FVector& location, AActor* actorToIgnore, const TArray<FInventoryStack>& refund )
{
	AKRCrate* Crate = nullptr;
	// The dismantled actor is passed as one to ignore, since it may still stand at that place.
	AKRItemPickup_Spawnable::SpawnInventoryCrate( world, refund, location, { actorToIgnore }, Crate, EKRCrateType::CT_DismantleCrate );
}
