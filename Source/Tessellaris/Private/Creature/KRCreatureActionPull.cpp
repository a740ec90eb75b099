/*
 * Throws the target through the air to a spot just in front of the creature. The pull happens at
 * each notify of the action montage, or at once if there is no montage or no notify to wait for.
 * PerformPull acts on the server and only if an arc to GetDestination exists.
 */
#include "Creature/KRCreatureActionPull.h"

#include "Components/CapsuleComponent.h"
#include "GameFramework/CharacterMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionPull )

/** How far in front of the creature the target lands, as a multiple of the radius of the creature's capsule. */
static constexpr double PullDistanceFactor = 1.5;

UKRCreatureActionPull::UKRCreatureActionPull()
{
	mTargetRequirements.TargetType = ECreatureActionTargetSelectionType::RandomWeighted;
	mTargetRequirements.VisibilityRequirement = ETargetVisibilityRequirement::TVR_Visible;
}

void UKRCreatureActionPull::PerformAction_Implementation()
{
	Super::PerformAction_Implementation();
	if( !mActionMontage || mAnimNotifyTriggers.IsEmpty() )
	{
		PerformPull();
	}
}

void UKRCreatureActionPull::OnAnimNotify_Implementation( const UKRAnimNotify* notify ) { PerformPull(); }

bool UKRCreatureActionPull::PerformPull()
{
	const AKRCharacterBase* const Target = Cast<AKRCharacterBase>( mCurrentTarget.Get() );
	UCharacterMovementComponent* const Movement = IsValid( Target ) ? Target->GetCharacterMovement() : nullptr;
	FVector Velocity;
	// The target is the one that flies, so the arc uses its feet and its gravity, not the
	// creature's.
	if( !HasAuthority() || !Movement || !FindThrowVelocity( Movement->GetActorFeetLocation(), GetDestination(), Movement->GetGravityZ(), Velocity ) )
	{
		return false;
	}
	Movement->SetMovementMode( MOVE_Falling );
	SetCharacterVelocity( *Target, Velocity );
	return true;
}

FVector UKRCreatureActionPull::GetDestination() const
{
	const UCapsuleComponent& Capsule = *mCreature->GetCapsuleComponent();
	const FVector Scale = Capsule.GetComponentScale();
	// Scaled by the smaller horizontal axis: a radius of 40 at a scale of (2, 1.5) becomes 60, and
	// the factor puts the spot 90 units ahead.
	const double Radius = Capsule.GetUnscaledCapsuleRadius() * FMath::Min( Scale.X, Scale.Y );
	FVector Destination = mCreature->GetActorLocation() + mCreature->GetActorForwardVector() * Radius * PullDistanceFactor;
	if( mCharacterMovement.IsValid() )
	{
		// The actor's location is the middle of the capsule, but the throw is computed from feet
		// to feet.
		Destination.Z = mCharacterMovement->GetActorFeetLocation().Z;
	}
	return Destination;
}
