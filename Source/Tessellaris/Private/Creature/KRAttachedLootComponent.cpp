/*
 * Keeps at most one item pickup attached to this component. SpawnAttachedItemDrop creates it and
 * BeginPlay takes up one that is already set; both finish in AttachItemPickup. The pickup is
 * destroyed along with the component, but outlives other ends of play.
 */
#include "Creature/KRAttachedLootComponent.h"

#include "Components/PrimitiveComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAttachedLootComponent )

bool UKRAttachedLootComponent::ShouldSave_Implementation() const
{
	// A dead creature is not saved, but the pickup on it is, and refers to this component. Without its creature, no load could restore the component.
	const IKRSaveInterface* const Owner = Cast<IKRSaveInterface>( GetOwner() );
	return IsValid( mAttachedItemPickup ) && ( !Owner || Owner->ShouldSave_Implementation() );
}

void UKRAttachedLootComponent::BeginPlay()
{
	Super::BeginPlay();
	if( IsValid( mAttachedItemPickup ) )
	{
		AttachItemPickup();
	}
}

void UKRAttachedLootComponent::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// Only real destruction takes the pickup along. Unloading a level or quitting also ends play,
	// but must not destroy an item that may be saved.
	if( endPlayReason == EEndPlayReason::Destroyed && IsValid( mAttachedItemPickup ) )
	{
		mAttachedItemPickup->Destroy();
	}
}

void UKRAttachedLootComponent::SpawnAttachedItemDrop( const FInventoryStack& itemStack )
{
	const TSubclassOf<UKRItemDescriptor> ItemClass = itemStack.Item.ItemClass;
	// The class is checked first because the later messages read its name.
	if( !IsValid( ItemClass ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRAttachedLootComponent::SpawnAttachedItemDrop - Trying to spawn attached item of null type." ) );
		return;
	}
	if( IsValid( mAttachedItemPickup ) )
	{
		UE_LOG( LogGame, Error,
			TEXT(
				"UKRAttachedLootComponent::SpawnAttachedItemDrop - Trying to spawn attached item of type \"%s\", but there is already an item drop attached. " ),
			*ItemClass->GetName() );
		return;
	}
	// Zero is refused as well as negative counts.
	if( itemStack.NumItems <= 0 )
	{
		UE_LOG( LogGame, Error,
			TEXT( "UKRAttachedLootComponent::SpawnAttachedItemDrop - Trying to spawn attached item of type \"%s\", but NumItems is less than 0. " ),
			*ItemClass->GetName() );
		return;
	}

	mAttachedItemPickup = AKRItemPickup_Spawnable::CreateItemDrop( nullptr, GetWorld(), itemStack, GetComponentLocation(), GetComponentRotation() );
	if( IsValid( mAttachedItemPickup ) )
	{
		AttachItemPickup();
	}
}

// Needs a valid mAttachedItemPickup; both callers check it.
void UKRAttachedLootComponent::AttachItemPickup()
{
	mAttachedItemPickup->SetCanMove( true ); // After a load, the pickup may begin play later, and would make its mesh static again.
	// Must come before the attachment, since Unreal refuses to attach a static component to a
	// movable parent.
	mAttachedItemPickup->ForEachComponent<USceneComponent>(
		false, []( USceneComponent* component ) { component->SetMobility( EComponentMobility::Movable ); } );
	// A carried pickup that affected navigation would cause the navmesh to be rebuilt as it moves.
	mAttachedItemPickup->ForEachComponent<UPrimitiveComponent>(
		false, []( UPrimitiveComponent* component ) { component->SetCanEverAffectNavigation( false ); } );
	// The snap rule covers location, rotation and scale, so the pickup also takes on this
	// component's scale. The second argument welds simulated bodies.
	mAttachedItemPickup->AttachToComponent( this, FAttachmentTransformRules( EAttachmentRule::SnapToTarget, true ) );
}
