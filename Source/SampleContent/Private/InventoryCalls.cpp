/*
 * Carries out a player's inventory requests on the server: splitting, dropping and planting
 * stacks, and using the central storage. Each request first asks for a living character and does
 * nothing without one. Slot indices and amounts arrive as arguments and are checked before they
 * are used. Dropping and planting take items out of the inventory only after their counterpart
 * exists in the world.
 */
#include "InventoryCalls.h"

#include "Character/KRCharacterPlayer.h"
#include "CollisionQueryParams.h"
#include "Engine/HitResult.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( InventoryCalls )

void UInventoryCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The field is sent only when the object is first replicated, so later changes to it do not
	// reach clients.
	DOREPLIFETIME_CONDITION( UInventoryCalls, mForceNetField_UInventoryCalls, COND_InitialOnly );
}

AKRCharacterPlayer* UInventoryCalls::GetLivingCharacter() const
{
	AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	return IsValid( Character ) && Character->IsAliveAndWell() ? Character : nullptr;
}

void UInventoryCalls::Server_SplitStack_Implementation( int32 index, int32 numItems )
{
	const AKRCharacterPlayer* const Character = GetLivingCharacter();
	UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	// IsValidIndex must come before CanSplitStackAtIdx, which already looks at the slot.
	if( Inventory && numItems > 0 && Inventory->IsValidIndex( index ) && Inventory->CanSplitStackAtIdx( index ) )
	{
		Inventory->SplitStackAtIdx( index, numItems );
	}
}

void UInventoryCalls::Server_DropStack_Implementation( int32 index )
{
	const AKRCharacterPlayer* const Character = GetLivingCharacter();
	UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	if( !Inventory || !Inventory->IsValidIndex( index ) || !Inventory->IsSomethingOnIndex( index ) )
	{
		return;
	}
	const FInventoryStack Stack = Inventory->GetStackFromIndex( index );
	if( !UKRItemDescriptor::CanBeDiscarded( Stack.Item.ItemClass ) )
	{
		return;
	}
	const FVector Ahead = Character->GetInventoryDropLocation();
	FHitResult Cover;
	// The trace runs from the eyes to the drop point, so a hit means that something stands between
	// them. A trace that starts inside an object says nothing about the way ahead and does not
	// count.
	const bool IsHidden = GetWorld()->LineTraceSingleByChannel( Cover, Character->GetPawnViewLocation(), Ahead, ECC_Visibility )
		&& !Cover.bStartPenetrating; // Players can stand in masts and doors.
	// At his feet, he finds it again. Ahead, it would lie inside a belt or below it, or behind a wall.
	const FVector Hand = IsHidden ? Character->GetActorLocation() : Ahead;
	// The stack falls at once, and only buildings and the ground stop it. From the air, it would fall by the same rule up to two seconds later.
	FCollisionResponseParams Solid( ECR_Ignore );
	// The trace now passes through everything except WorldStatic objects that block ECC_Pawn, so
	// other characters do not catch the stack.
	Solid.CollisionResponse.SetResponse( ECC_WorldStatic, ECR_Block );
	constexpr double SearchDepth = 100000.0;
	FHitResult Ground;
	const bool IsAboveGround = GetWorld()->LineTraceSingleByChannel(
		Ground, Hand, Hand - FVector( 0.0, 0.0, SearchDepth ), ECC_Pawn, FCollisionQueryParams(), Solid );
	// From a hand at Z 500 above ground at Z 120, the stack lands at Z 120. If nothing is hit
	// within the search depth, it stays at the hand.
	const FVector Location = IsAboveGround ? FVector( Ground.ImpactPoint ) : Hand;
	if( AKRItemPickup_Spawnable::AddItemToWorldStackAtLocation( Inventory, Stack, Location, FRotator::ZeroRotator ) )
	{
		Inventory->RemoveAllFromIndex( index );
	}
}

void UInventoryCalls::Server_PlantItem_Implementation( int32 index )
{
	const AKRCharacterPlayer* const Character = GetLivingCharacter();
	UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	// Inventory is null whenever Character is, so the last test can use Character without a check
	// of its own.
	if( !Inventory || !Inventory->IsValidIndex( index ) || !Character->GetCharacterMovement()->IsMovingOnGround() )
	{
		return;
	}
	// An item without an entry in mPlants cannot be planted, and the slot keeps it.
	const TSubclassOf<AKRItemPickup>* const PlantClass = mPlants.Find( Inventory->GetStackFromIndex( index ).Item.ItemClass );
	// A drop point at Z 190 and a half height of 90 give Z 100. The height is taken from the
	// character and not traced, which is why he must be walking on the ground.
	const FVector Ground = Character->GetInventoryDropLocation() - FVector( 0.0, 0.0, Character->GetSimpleCollisionHalfHeight() );
	AKRItemPickup* const Plant = PlantClass ? GetWorld()->SpawnActor<AKRItemPickup>( *PlantClass, FTransform( Ground ) ) : nullptr;
	if( Plant )
	{
		Plant->PlantPickup();
		Inventory->RemoveFromIndex( index, 1 );
	}
}

void UInventoryCalls::Server_TakeFromCentralStorage_Implementation( FItemAmount amount )
{
	const AKRCharacterPlayer* const Character = GetLivingCharacter();
	if( Character && amount.ItemClass && amount.Amount > 0 )
	{
		UKRInventoryLibrary::MoveItemFromCentralStorage( amount, Character->GetInventory() );
	}
}

void UInventoryCalls::Server_SortCentralStorage_Implementation()
{
	if( GetLivingCharacter() )
	{
		AKRCentralStorageSubsystem::Get( GetWorld() )->SortItemsInStorage();
	}
}
