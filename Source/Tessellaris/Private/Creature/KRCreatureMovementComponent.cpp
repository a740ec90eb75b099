/*
 * Lets the creature's controller take part in movement decisions that the engine's character
 * movement makes alone. Each override looks the controller up through the creature cached in
 * BeginPlay. Without a valid creature or controller of the expected class, the engine's own
 * behaviour applies unchanged.
 */
#include "Creature/KRCreatureMovementComponent.h"

#include "Creature/KRCreature.h"
#include "Creature/KRCreatureController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureMovementComponent )

void UKRCreatureMovementComponent::BeginPlay()
{
	Super::BeginPlay();
	mCreature = Cast<AKRCreature>( GetPawnOwner() );
}

AKRCreatureController* UKRCreatureMovementComponent::FindCreatureController() const
{
	return IsValid( mCreature ) ? mCreature->GetController<AKRCreatureController>() : nullptr;
}

void UKRCreatureMovementComponent::OnCharacterStuckInGeometry( const FHitResult* hit )
{
	if( AKRCreatureController* const Controller = FindCreatureController() )
	{
		Controller->OnCreatureStuckInGeometry();
	}
	else
	{
		Super::OnCharacterStuckInGeometry( hit );
	}
}

// The controller is asked only after the engine has failed to push the creature out. Its answer is
// inverted: false from OnCreatureStuckInGeometry is reported as resolved, true as still stuck.
bool UKRCreatureMovementComponent::ResolvePenetrationImpl( const FVector& adjustment, const FHitResult& hit, const FQuat& newRotation )
{
	if( Super::ResolvePenetrationImpl( adjustment, hit, newRotation ) )
	{
		return true;
	}
	AKRCreatureController* const Controller = FindCreatureController();
	return Controller && !Controller->OnCreatureStuckInGeometry();
}

void UKRCreatureMovementComponent::OnMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode )
{
	Super::OnMovementModeChanged( previousMovementMode, previousCustomMode );
	// A controller is found only through a valid mCreature, so the dereference after it needs no
	// check of its own.
	if( AKRCreatureController* const Controller = FindCreatureController(); Controller && mCreature->HasAuthority() )
	{
		Controller->OnCreatureMovementModeChanged( previousMovementMode, previousCustomMode );
	}
}

bool UKRCreatureMovementComponent::ShouldRemainVertical() const
{
	const AKRCreatureController* const Controller = FindCreatureController();
	return !( Controller && Controller->AlignsRotationToFloor() ) && Super::ShouldRemainVertical();
}
