/*
 * Shows a preview of a miner where the player looks and sets one down there when the primary
 * action is pressed. Both take node and location from FindPlacement on the local player's machine.
 * The preview travels through the server to the other machines. The placement is a request that
 * the server checks again before it spawns the miner, hands over node and owner, and takes one
 * item from the equipment slot.
 */
#include "Equipment/KRPortableMinerDispenser.h"

#include "Animation/AnimInstance.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRPortableMiner.h"
#include "GameFramework/Controller.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRFiniteNumbers.h"
#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRResourceNode.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPortableMinerDispenser )

AKRPortableMinerDispenser::AKRPortableMinerDispenser()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_PortableMiner;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mHologramMeshComponent = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "HologramMesh" ) );
	mHologramMeshComponent->SetupAttachment( RootComponent );
}

bool AKRPortableMinerDispenser::IsResourceNodeValid( const AKRResourceNode* resourceNode ) const
{
	// The preview's outline and the server's placement share this rule. With no allowed forms, no
	// node passes.
	return IsValid( resourceNode ) && resourceNode->CanPlacePortableMiner() && mAllowedResourceForms.Contains( resourceNode->GetResourceForm() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The preview

bool AKRPortableMinerDispenser::TraceForPortableMinerPlacementLocation( FVector& out_location ) const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const AController* const Controller = Character ? Character->GetController() : nullptr;
	if( !Controller )
	{
		return false;
	}
	FVector Start;
	FRotator Rotation;
	Controller->GetActorEyesViewPoint( Start, Rotation );
	FCollisionQueryParams Params( SCENE_QUERY_STAT( PortableMiner ), true, this );
	Params.AddIgnoredActor( Character );
	FHitResult Hit;
	if( !GetWorld()->LineTraceSingleByObjectType( Hit, Start, Start + Rotation.Vector() * Character->GetUseDistance(), ECC_WorldStatic, Params ) )
	{
		return false;
	}
	// Written only after a hit: FindPlacement ignores the result and counts on its own value
	// surviving a miss.
	out_location = Hit.Location;
	return true;
}

AKRResourceNode* AKRPortableMinerDispenser::FindPlacement( const AKRCharacterPlayer& character, FVector& out_location ) const
{
	AKRResourceNode* const Node = Cast<AKRResourceNode>( character.GetBestUsableActor() );
	// Three sources in rising order of preference: the dispenser's own position, the use location
	// if the best usable actor is a node, and the point where the view ray hits static geometry.
	// The last can apply without a node, so callers test the node and not the location.
	out_location = Node ? character.GetCachedUseState().UseLocation : GetActorLocation();
	TraceForPortableMinerPlacementLocation( out_location );
	return Node;
}

bool AKRPortableMinerDispenser::IsPlayingEquipMontage( const AKRCharacterPlayer& character ) const
{
	const UAnimMontage* const Montage = GetActiveCharacterAnimMontageWeighted( GetPlayedEquipMontage() );
	const UAnimInstance* const Animation = character.GetMainMesh()->GetAnimInstance();
	return Montage && Animation && Animation->Montage_IsPlaying( Montage );
}

void AKRPortableMinerDispenser::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( Character && IsEquipped() && IsLocalInstigator() )
	{
		FVector Location;
		const AKRResourceNode* const Node = FindPlacement( *Character, Location );
		// A node that fails the rule still shows the preview, with the invalid outline. Without a
		// node, or during the equip montage, it is hidden.
		UpdateHologramLocation( Location, IsResourceNodeValid( Node ), Node && !IsPlayingEquipMontage( *Character ) );
	}
}

void AKRPortableMinerDispenser::UnEquip()
{
	Super::UnEquip();
	// Tick leaves the preview alone once the dispenser is no longer equipped, so the last one
	// would stay visible without this call.
	UpdateHologramLocation( GetActorLocation(), false, false );
}

void AKRPortableMinerDispenser::UpdateHologramLocation( FVector location, bool isValidPlacement, bool isVisible )
{
	// The local player sees the change without waiting for the server. The multicast that comes
	// back skips this machine, or an older location would pull the preview backwards.
	Local_UpdateHologramLocation( location, isValidPlacement, isVisible );
	if( IsLocalInstigator() )
	{
		Server_UpdateHologramLocation( location, isValidPlacement, isVisible );
	}
}

void AKRPortableMinerDispenser::Local_UpdateHologramLocation( const FVector& location, bool isValidPlacement, bool isVisible )
{
	mHologramMeshComponent->SetVisibility( isVisible, true );
	mHologramMeshComponent->SetWorldLocationAndRotation( location, FRotator::ZeroRotator );
	UKRBlueprintFunctionLibrary::ShowOutline( mHologramMeshComponent, isValidPlacement ? EOutlineColor::OC_HOLOGRAM : EOutlineColor::OC_INVALIDHOLOGRAM );
}

void AKRPortableMinerDispenser::Server_UpdateHologramLocation_Implementation( FVector location, bool isValidPlacement, bool isVisible )
{
	// A location with a NaN or an infinity ends here and reaches no other machine.
	if( AreNumbersFinite( location ) )
	{
		Multicast_UpdateHologramLocation( location, isValidPlacement, isVisible );
	}
}

void AKRPortableMinerDispenser::Multicast_UpdateHologramLocation_Implementation( FVector location, bool isValidPlacement, bool isVisible )
{
	if( !IsLocalInstigator() )
	{
		Local_UpdateHologramLocation( location, isValidPlacement, isVisible );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Setting down a miner

void AKRPortableMinerDispenser::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	// The action is raised on the server too, where it would place a second miner.
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( action != EDefaultEquipmentAction::PrimaryFire || actionEvent != EDefaultEquipmentActionEvent::Pressed || !Character || !IsLocalInstigator() )
	{
		return;
	}
	FVector Location;
	if( AKRResourceNode* const Node = FindPlacement( *Character, Location ) )
	{
		Server_SpawnPortableMiner( Location, Node );
	}
}

void AKRPortableMinerDispenser::Server_SpawnPortableMiner_Implementation( FVector location, AKRResourceNode* resourceNode )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	UKRInventoryComponentEquipment* const Slot = Character ? Character->GetEquipmentSlot( mEquipmentSlot ) : nullptr;
	const int32 SlotIndex = Slot ? Slot->FindSlotForSlottedInEquipment( this ) : INDEX_NONE;
	// INDEX_NONE also stands for an absent character or slot, so both pointers can be used after
	// this test. The dispenser must be the active item of its slot and still have stock.
	if( SlotIndex == INDEX_NONE || SlotIndex != Slot->GetActiveIndex() || !Slot->GetStackFromIndex( SlotIndex ).HasItems()
		|| !IsResourceNodeValid( resourceNode ) )
	{
		return;
	}
	constexpr double MaxReach = 1.5; // in use distances, because the player may have moved since
	// With a use distance of 400 the limit is 600, compared as 360000 to save the square root.
	const double MaxDistanceSquared = FMath::Square( MaxReach * Character->GetUseDistance() );
	const FVector Center = Character->GetActorLocation();
	// The distance is taken to the node's bounds, not its origin: a wide node is near enough when
	// its edge is, and a point inside the box counts as 0.
	const double NodeDistanceSquared = resourceNode->GetComponentsBoundingBox( true ).ComputeSquaredDistanceToPoint( Center );
	if( !AreNumbersFinite( location ) || FVector::DistSquared( location, Center ) > MaxDistanceSquared || NodeDistanceSquared > MaxDistanceSquared )
	{
		return;
	}

	FActorSpawnParameters Parameters;
	// The miner stands at its node, so an overlap must neither move it nor prevent the spawn.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	AKRPortableMiner* const Miner = mPortableMinerClass
		? GetWorld()->SpawnActor<AKRPortableMiner>( mPortableMinerClass, location, FRotator::ZeroRotator, Parameters )
		: nullptr;
	// No item has been taken yet, so a failed spawn or an unset class costs nothing.
	if( !Miner )
	{
		return;
	}
	// The miner's BeginPlay has already run inside SpawnActor, without node and owner. Its Tick
	// picks the node up later, and SetOwningPlayerState repaints it.
	Miner->mExtractResourceNode = resourceNode;
	if( AKRPlayerState* const PlayerState = Character->GetPlayerState<AKRPlayerState>() )
	{
		Miner->SetOwningPlayerState( PlayerState );
	}
	KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::PlacedPortableMiner, Character->GetKRPlayerController() );
	Slot->RemoveFromIndex( SlotIndex, 1 ); // With the last item, this dispenser goes too.
}
