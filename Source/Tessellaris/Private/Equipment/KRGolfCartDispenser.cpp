/*
 * Places a vehicle where the player looks and uses up one dispenser item for it. The player's
 * machine traces the view and sends the place to the server. The server checks that the dispenser
 * is the active item and that no vehicle is in the way, then spawns, assigns the owner and removes
 * the item. Failures end in OnFailedPlacement(), directly on the player's machine or through a
 * client call from the server.
 */
#include "Equipment/KRGolfCartDispenser.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/MeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/Controller.h"
#include "Hologram/HologramHelpers.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Player/KRPlayerState.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGolfCartDispenser )

AKRGolfCartDispenser::AKRGolfCartDispenser()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_PortableMiner;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
}

void AKRGolfCartDispenser::BeginPlay()
{
	Super::BeginPlay();
	mValidPlacementMaterial = UKRFactorySettings::Get()->mDefaultValidPlacementMaterial.Get();
	mInvalidPlacementMaterial = UKRFactorySettings::Get()->mDefaultInvalidPlacementMaterial.Get();
	UKRBlueprintFunctionLibrary::ApplyDefaultColorPrimitiveData( this );
}

void AKRGolfCartDispenser::SetMaterial( UMaterialInterface* material )
{
	// Covers every slot of every mesh component with the one material. What was there before is
	// not kept.
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		for( int32 Index = 0; Index < Mesh->GetNumMaterials(); ++Index )
		{
			Mesh->SetMaterial( Index, material );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The player's machine

void AKRGolfCartDispenser::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	// The action is raised on the server too, where it would place a second vehicle.
	if( action == EDefaultEquipmentAction::PrimaryFire && actionEvent == EDefaultEquipmentActionEvent::Pressed && IsLocalInstigator()
		&& GetInstigatorCharacter() )
	{
		SpawnGolfCart();
	}
}

void AKRGolfCartDispenser::SpawnGolfCart()
{
	FVector Location;
	FRotator Rotation;
	if( TraceForPlacementLocation( Location, Rotation ) )
	{
		Server_SpawnGolfCart( Location, Rotation );
	}
	else
	{
		// No server is involved yet, so the failure is reported directly and not through
		// Client_OnFailedPlacement().
		OnFailedPlacement( EGolfCartPlacementError::ERROR_InvalidPlacement );
	}
}

bool AKRGolfCartDispenser::TraceForPlacementLocation( FVector& out_location, FRotator& out_rotation )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const AController* const Controller = Character ? Character->GetController() : nullptr;
	if( !Controller )
	{
		return false;
	}
	FVector Start;
	FRotator ViewRotation;
	Controller->GetActorEyesViewPoint( Start, ViewRotation );
	const FVector End = Start + ViewRotation.Vector() * mCartPlacementDistance;
	FCollisionQueryParams Params( SCENE_QUERY_STAT( GolfCart ), false, this );
	Params.AddIgnoredActor( Character );
	FHitResult Hit;
	// Looks for static world objects only. Without a hit the end of the ray is used, so a look
	// into the open still gives a place, at mCartPlacementDistance from the eyes. The method fails
	// only when there is no character or controller.
	const bool HasHit = GetWorld()->LineTraceSingleByObjectType( Hit, Start, End, ECC_WorldStatic, Params );
	out_location = HasHit ? Hit.Location : End;
	out_rotation = Character->GetActorRotation();
	return true;
}

void AKRGolfCartDispenser::Client_OnFailedPlacement_Implementation( EGolfCartPlacementError reason ) { OnFailedPlacement( reason ); }

void AKRGolfCartDispenser::OnFailedPlacement_Implementation( EGolfCartPlacementError reason ) {}

// ---------------------------------------------------------------------------------------------------------------------
// The server

bool AKRGolfCartDispenser::IsVehicleInTheWay( const FVector& location, const FRotator& rotation ) const
{
	// A box shape takes half sizes. Raising the centre by half the height puts the bottom of the
	// box at the location: a clearance 200 high gives a centre 100 above it and covers 0 to 200.
	const FVector Extent = mCartPlacementClearance * 0.5;
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByChannel(
		Overlaps, location + FVector( 0.0, 0.0, Extent.Z ), rotation.Quaternion(), KRCollisionChannel::Clearance, FCollisionShape::MakeBox( Extent ) );
	// Overlaps with anything but a vehicle are ignored.
	return Overlaps.ContainsByPredicate( []( const FOverlapResult& overlap ) { return IsValid( Cast<AKRVehicle>( overlap.GetActor() ) ); } );
}

void AKRGolfCartDispenser::Server_SpawnGolfCart_Implementation( FVector location, FRotator rotation )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	UKRInventoryComponentEquipment* const Slot = Character ? Character->GetEquipmentSlot( mEquipmentSlot ) : nullptr;
	const int32 SlotIndex = Slot ? Slot->FindSlotForSlottedInEquipment( this ) : INDEX_NONE;
	// The call can arrive after the player has switched or lost the item. The index found here is
	// also the one that the item is taken from at the end.
	if( SlotIndex == INDEX_NONE || SlotIndex != Slot->GetActiveIndex() )
	{
		return;
	}
	if( !mGolfCartClass )
	{
		UE_LOG( LogGame, Error, TEXT( "AKRGolfCartDispenser::SpawnGolfCart - Could not spawn golf cart because mGolfCartClass is invalid." ) );
		return;
	}
	// Both values come from the client and go into the overlap query and the spawn, which need
	// finite numbers.
	if( !AreNumbersFinite( location, rotation ) )
	{
		Client_OnFailedPlacement( EGolfCartPlacementError::ERROR_InvalidPlacement );
		return;
	}
	if( IsVehicleInTheWay( location, rotation ) )
	{
		Client_OnFailedPlacement( EGolfCartPlacementError::ERROR_Clearance );
		return;
	}

	FActorSpawnParameters Parameters;
	// If the character owned the vehicle, a client could see them own each other when he gets in, and would search for their connection for ever.
	Parameters.Owner = Character->GetController();
	// Touching the ground or a wall does not stop the spawn. Vehicles were already ruled out by
	// the clearance test.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	AActor* const Vehicle = GetWorld()->SpawnActor<AActor>( mGolfCartClass, location, Character->GetActorRotation(), Parameters );
	if( !Vehicle )
	{
		Client_OnFailedPlacement( EGolfCartPlacementError::ERROR_InvalidPlacement );
		return;
	}
	// Must come before the removal, since the owner is found through this dispenser's instigator.
	ConfigureSpawnedGolfCart( Vehicle );
	Slot->RemoveFromIndex( SlotIndex, 1 ); // With the last item, this dispenser goes too.
}

void AKRGolfCartDispenser::ConfigureSpawnedGolfCart_Implementation( AActor* vehicle )
{
	AKRVehicle* const Vehicle = Cast<AKRVehicle>( vehicle );
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// The owner stays unset if the spawned actor is not an AKRVehicle or if the character has no
	// AKRPlayerState.
	if( AKRPlayerState* const PlayerState = Vehicle && Character ? Character->GetPlayerState<AKRPlayerState>() : nullptr )
	{
		Vehicle->SetOwningPlayerState( PlayerState );
	}
}
