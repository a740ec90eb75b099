/*
 * Keeps a list of the players whose capsule overlaps the ladder and starts their climb once their
 * movement component allows it. Overlap events fill and drain the list, and the first arrival
 * starts a looping timer that calls Update to test the listed players. A player who leaves, or the
 * end of play, stops the climb through DropClimber.
 */
#include "Character/KRLadderComponent.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/CapsuleComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLadderComponent )

/** Returns the player character whose capsule the component is, or null. */
static AKRCharacterPlayer* GetPlayerOfCapsule( AActor* actor, const UPrimitiveComponent* component )
{
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( actor );
	// Other parts of the same character can overlap too. Counting them would drop a climber while
	// the capsule is still inside.
	return Character && Character->GetCapsuleComponent() == component ? Character : nullptr;
}

void UKRLadderComponent::OnRegister()
{
	Super::OnRegister();
	// GetAngleToLadder reads this stored forward axis, so a rotation made after registration
	// counts only when the component registers again.
	mForwardVector = GetForwardVector();
	mUpVector = GetUpVector();
}

void UKRLadderComponent::BeginPlay()
{
	Super::BeginPlay();
	OnComponentBeginOverlap.AddUniqueDynamic( this, &UKRLadderComponent::BeginPotentialClimberOverlap );
	OnComponentEndOverlap.AddUniqueDynamic( this, &UKRLadderComponent::EndPotentialClimberOverlap );

	// A decorator's ladder is registered in play, and finds the players who stand in it before the handlers are bound.
	for( const FOverlapInfo& Overlap : GetOverlapInfos() )
	{
		if( UPrimitiveComponent* const Other = Overlap.OverlapInfo.GetComponent() )
		{
			BeginPotentialClimberOverlap( this, Other->GetOwner(), Other, INDEX_NONE, false, FHitResult() );
		}
	}
}

void UKRLadderComponent::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// The loop walks a copy, so the list may change if ending a climb also ends an overlap.
	for( const AKRCharacterPlayer* const Character : TArray<AKRCharacterPlayer*>( mPotentialClimbers ) )
	{
		DropClimber( Character );
	}
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		mPotentialClimbers.Empty();
		GetWorld()->GetTimerManager().ClearTimer( mUpdateHandle );
		OnComponentBeginOverlap.RemoveDynamic( this, &UKRLadderComponent::BeginPotentialClimberOverlap );
		OnComponentEndOverlap.RemoveDynamic( this, &UKRLadderComponent::EndPotentialClimberOverlap );
	}
	Super::EndPlay( endPlayReason );
}

void UKRLadderComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	Update();
}

void UKRLadderComponent::Update()
{
	for( const AKRCharacterPlayer* const Character : TArray<AKRCharacterPlayer*>( mPotentialClimbers ) )
	{
		// A null entry is passed over silently, and the log condition keeps GetName from being
		// called on it.
		if( !IsValid( Character ) )
		{
			UE_CLOG( Character != nullptr, LogGame, Warning, TEXT( "'%s' is not a valid climber for '%s'." ), *Character->GetName(), *GetFullName() );
			continue;
		}
		UKRCharacterMovementComponent* const Movement = Character->GetKRMovementComponent();
		if( Movement && Movement->CanGrabLadder( this ) )
		{
			Movement->StartClimbLadder( this );
		}
	}
}

bool UKRLadderComponent::IsAboveTop( const FVector& location ) const
{
	const double Height = GetHeightAlongLadder( location );
	// The box extent is half the height: 200 at a Z scale of 1.5 puts the limit at 300. The first
	// test demands a positive height even if the scaled extent is zero.
	return Height > UE_KINDA_SMALL_NUMBER && Height > GetUnscaledBoxExtent().Z * GetComponentScale().Z;
}

double UKRLadderComponent::GetAngleToLadder( const FVector& direction ) const
{
	// The direction must have unit length. Along the forward axis the angle is 0 degrees, at right
	// angles 90 and opposite 180.
	return FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( direction | mForwardVector, -1.0, 1.0 ) ) );
}

void UKRLadderComponent::BeginPotentialClimberOverlap(
	UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool isFromSweep, const FHitResult& sweepResult )
{
	constexpr float UpdateInterval = 0.0625f;
	if( AKRCharacterPlayer* const Character = GetPlayerOfCapsule( other, otherComp ) )
	{
		// One entry per player, even if an overlap is reported twice, means that a single Remove
		// is enough later.
		mPotentialClimbers.AddUnique( Character );
		// Further players share the running timer, as setting it again would restart its interval.
		if( !mUpdateHandle.IsValid() )
		{
			GetWorld()->GetTimerManager().SetTimer( mUpdateHandle, this, &UKRLadderComponent::Update, UpdateInterval, true );
		}
	}
}

void UKRLadderComponent::EndPotentialClimberOverlap( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex )
{
	if( AKRCharacterPlayer* const Character = GetPlayerOfCapsule( other, otherComp ) )
	{
		mPotentialClimbers.Remove( Character );
		DropClimber( Character );
	}
	if( mPotentialClimbers.IsEmpty() && mUpdateHandle.IsValid() )
	{
		// Clearing also invalidates the handle, which lets the next arrival start the timer again.
		GetWorld()->GetTimerManager().ClearTimer( mUpdateHandle );
	}
}

void UKRLadderComponent::DropClimber( const AKRCharacterPlayer* character ) const
{
	UKRCharacterMovementComponent* const Movement = IsValid( character ) ? character->GetKRMovementComponent() : nullptr;
	// The player may be on another ladder that overlaps this one, and that climb must go on.
	if( Movement && Movement->GetOnLadder() == this )
	{
		Movement->StopClimbLadder();
	}
}
