/*
 * Decides whether the turbo bass may fire, applies its noise, damage and impulses on the server,
 * and finds places where the player can be put down. ApplyTurboBassGameplayEffects gathers the
 * targets around the actor and hands them one by one to BlastTarget. The two placement methods
 * trace from the holder's eyes and share FaceEyes; they return false and leave the output alone if
 * they find no place.
 */
#include "AI/KRNoise.h"
#include "AkComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "DamageTypes/KRPointDamageType.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Kismet/GameplayStatics.h"
#include "Map/KRScannableSettings.h"

bool AKRBoomBoxPlayer::CanFireTurboBass() const
{
	// Starts at the threshold, so without an RTPC the loudness test passes and playback alone
	// decides.
	float Loudness = mTurboBassBlockingThreshold;
	if( mTurboBassOutputRTPC )
	{
		ERTPCValueType ValueType = ERTPCValueType::GameObject;
		mAkComponent->GetRTPCValue( mTurboBassOutputRTPC, ERTPCValueType::GameObject, Loudness, ValueType, FString() );
	}
	return mTurboBassBlockingThreshold >= Loudness && IsPlaybackEnabled();
}

void AKRBoomBoxPlayer::ApplyTurboBassGameplayEffects( AKRCharacterPlayer* character )
{
	check( HasAuthority() );
	const FVector Location = GetActorLocation();
	if( mTurboBassNoise && IsValid( character ) )
	{
		UKRNoise::MakeNoiseOfType( mTurboBassNoise, character, Location );
	}

	TArray<AActor*> Targets;
	UKRBlueprintFunctionLibrary::GetActorsInRadius( this, Location, mImpulseRadius, AKRCharacterBase::StaticClass(), Targets );
	for( const TSoftClassPtr<AActor>& HostileClass : GetDefault<UKRScannableSettings>()->mAdditionalHostileCreatureClasses )
	{
		// Get does not load anything. A class that is not loaded cannot have actors in the world,
		// so skipping it misses no target.
		if( UClass* const LoadedClass = HostileClass.Get(); LoadedClass && LoadedClass->IsChildOf<AActor>() )
		{
			UKRBlueprintFunctionLibrary::GetActorsInRadius( this, Location, mImpulseRadius, LoadedClass, Targets );
		}
	}
	for( AActor* const Target : Targets )
	{
		// The damage of an earlier target may have destroyed this one.
		if( IsValid( Target ) )
		{
			BlastTarget( *Target, character );
		}
	}
}

void AKRBoomBoxPlayer::BlastTarget( AActor& target, AKRCharacterPlayer* character )
{
	AKRCharacterBase* const Character = Cast<AKRCharacterBase>( &target );
	// The character who fires takes no damage but still gets the impulse below.
	if( mImpulseDamageType && mTurboBassBaseDamage > 0.f && Character != character )
	{
		UGameplayStatics::ApplyDamage( &target, mTurboBassBaseDamage, GetInstigatorController(), GetInstigator(), mImpulseDamageType );
	}

	// Validity is tested after the damage, which may have destroyed the character. Targets that
	// are no characters end here with damage alone.
	UCharacterMovementComponent* const Movement = IsValid( Character ) ? Character->GetCharacterMovement() : nullptr;
	if( mImpulseStrength <= 0.f || !Movement || Movement->MovementMode == MOVE_Flying )
	{
		return;
	}
	// Whoever fires is pushed straight up. Others are pushed away horizontally: a target at ( 300,
	// 400, 0 ) from the player gives ( 0.6, 0.8, 0 ).
	const FVector Away = Character == character ? FVector::ZeroVector : ( target.GetActorLocation() - GetActorLocation() ).GetSafeNormal().GetSafeNormal2D();
	FVector Impulse = Away * mImpulseStrength + FVector::UpVector * mVerticalImpulseStrength;
	// Rewards a player who fires near the top of a jump, where the vertical speed is close to 0.
	if( Character->IsA<AKRCharacterPlayer>() && Movement->IsFalling() && FMath::Abs( Movement->Velocity.Z ) < mBoostJumpVelocityRange )
	{
		Impulse *= mBoostJumpMultiplier;
	}
	// Saved first because changing the movement mode can itself alter the velocity. Falling is
	// needed since a walking character would stay on the ground despite the upward part.
	const FVector Velocity = Movement->Velocity;
	Movement->SetMovementMode( MOVE_Falling );
	Movement->Velocity = Velocity + Impulse;
}

// ---------------------------------------------------------------------------------------------------------------------
// Places for putting the player down

static constexpr double PlacementTraceLength = 3000.0;

// Uses the yaw alone, so the player stands upright however high the eyes are. Eyes in the
// direction of +Y give a yaw of 90.
FTransform AKRBoomBoxPlayer::FaceEyes( const FVector& location, const FVector& eyes )
{
	return FTransform( FRotator( 0.0, ( eyes - location ).Rotation().Yaw, 0.0 ), location );
}

bool AKRBoomBoxPlayer::GetCharacterLookAtTransform( FTransform& out_Transform ) const
{
	const APawn* const Holder = GetInstigator();
	if( !IsValid( Holder ) )
	{
		return false;
	}
	FVector Eyes;
	FRotator View;
	Holder->GetActorEyesViewPoint( Eyes, View );
	FHitResult Hit;
	if( !GetWorld()->LineTraceSingleByChannel( Hit, Eyes, Eyes + View.Vector() * PlacementTraceLength, ECC_Visibility ) )
	{
		return false;
	}
	out_Transform = FaceEyes( Hit.Location, Eyes );
	return true;
}

bool AKRBoomBoxPlayer::GetCharacterNearbyTransform( FTransform& out_Transform ) const
{
	constexpr double Distance = 200.0;
	const APawn* const Holder = GetInstigator();
	if( !IsValid( Holder ) )
	{
		return false;
	}
	FVector Eyes;
	FRotator View;
	Holder->GetActorEyesViewPoint( Eyes, View );
	const FVector Start = Eyes + Holder->GetActorForwardVector() * Distance;
	const FVector Reach( 0.0, 0.0, PlacementTraceLength );
	FHitResult Hit;
	if( !GetWorld()->LineTraceSingleByChannel( Hit, Start, Start - Reach, ECC_Visibility ) )
	{
		// With no surface below, the same distance is searched upwards, and the test that follows
		// judges whichever trace came last.
		GetWorld()->LineTraceSingleByChannel( Hit, Start, Start + Reach, ECC_Visibility );
	}
	// A trace that starts inside geometry reports a hit at its start, which is no surface to stand
	// on.
	if( !Hit.bBlockingHit || Hit.bStartPenetrating )
	{
		return false;
	}
	out_Transform = FaceEyes( Hit.Location, Eyes );
	return true;
}
