/*
 * Shows an item on the map and compass by supplying its icon, name and material to the
 * representation system. The marker is registered from BeginPlay to EndPlay, and its look follows
 * the replicated mItemDescriptor. Without a descriptor it has no icon and an empty text.
 */
#include "Inventory/KRItemPickupMarker.h"

#include "Engine/World.h"
#include "Inventory/KRItemPickup.h"
#include "Materials/MaterialInterface.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRCompassMaterialSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemPickupMarker )

AKRItemPickupMarker::AKRItemPickupMarker() { bReplicates = true; }

void AKRItemPickupMarker::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
}

void AKRItemPickupMarker::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// When the whole world ends, there is no need to take out single markers.
	if( !GetWorld()->bIsTearingDown )
	{
		RemoveAsRepresentation();
	}
}

void AKRItemPickupMarker::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Params;
	Params.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRItemPickupMarker, mItemDescriptor, Params );
}

void AKRItemPickupMarker::SetItemDescriptor( TSubclassOf<UKRItemDescriptor> itemDescriptor )
{
	mItemDescriptor = itemDescriptor;
	// The property is push based, so without this mark a new value would not be sent to clients.
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRItemPickupMarker, mItemDescriptor, this );
	// Before BeginPlay the marker is not registered yet, so there is nothing to update.
	if( HasActorBegunPlay() )
	{
		UpdateRepresentation();
	}
}

bool AKRItemPickupMarker::ShouldSave_Implementation() const
{
	// An emptied drop is not saved. Its marker would come back alone, and nothing would ever remove it.
	const AKRItemPickup* const Drop = GetOwner<AKRItemPickup>();
	return !Drop || IKRSaveInterface::Execute_ShouldSave( Drop );
}

UTexture2D* AKRItemPickupMarker::GetActorRepresentationTexture() { return mItemDescriptor ? UKRItemDescriptor::GetSmallIcon( mItemDescriptor ) : nullptr; }

UMaterialInterface* AKRItemPickupMarker::GetActorRepresentationCompassMaterial()
{
	// The shared material is loaded on demand, which can block the first time.
	return mCompassMaterialInstance ? mCompassMaterialInstance.Get() : GetDefault<UKRCompassMaterialSettings>()->mMarkerMaterial.LoadSynchronous();
}

FText AKRItemPickupMarker::GetActorRepresentationText() { return mItemDescriptor ? UKRItemDescriptor::GetItemName( mItemDescriptor ) : FText::GetEmpty(); }
