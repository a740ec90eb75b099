/*
 * Decides how damage, radiation and water act on the player. Damage first has to pass
 * ShouldTakeDamage, is then reduced in AdjustDamage, and its time holds back the healing.
 * Radiation arrives in repeated calls that keep a timer alive, collect exposure time until it is
 * worth whole portions of damage, and update sound, screen noise and UI through the same functions
 * that replication calls on clients. Water is found by overlapping the capsule with physics
 * volumes.
 */
#include "Character/KRCharacterPlayer.h"

#include "AkAudioDevice.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/PostProcessComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/PhysicsVolume.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "WheeledVehicles/KRDriveablePawn.h"

// ---------------------------------------------------------------------------------------------------------------------
// Damage and health

bool AKRCharacterPlayer::ShouldTakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) const
{
	// For a body whose player is away, this answer is final: neither the pod nor any protection is
	// asked.
	if( !IsPlayerOnline() )
	{
		// Only a fall has the body itself as its cause. A restart or a lost connection may leave it high in the air, where nobody can open its parachute.
		return damageCauser != this;
	}
	// Comes before the damage type is looked at, so the pod holds off even damage to which the
	// player is otherwise always vulnerable.
	if( IsInStartingPod() )
	{
		return false;
	}
	const UKRDamageType* const Type = Cast<UKRDamageType>( damageEvent.DamageTypeClass.GetDefaultObject() );
	// Damage without a class, or of a class from elsewhere, has no such flag and respects the
	// protection. The flag skips only that protection; the base class still has its say.
	const bool IgnoresProtection = Type && Type->mPlayerIsAlwaysVulnerable;
	return ( IgnoresProtection || !IsProtectedFromDamage() ) && Super::ShouldTakeDamage( damage, damageEvent, eventInstigator, damageCauser );
}

// One reason is enough. A missing player state or controller just means that its reason does not
// apply.
bool AKRCharacterPlayer::IsProtectedFromDamage() const
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	const AKRPlayerController* const PlayerController = GetKRPlayerController();
	return ( State && State->GetPlayerRules().GodMode ) || ( PlayerController && PlayerController->IsProtectedByRespawn() ) || IsValid( mDrivenVehicle );
}

float AKRCharacterPlayer::AdjustDamage(
	AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	if( mPortalData.Valid )
	{
		return 0.f;
	}
	float Amount = Super::AdjustDamage( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
	// Each piece of equipment works on what the one before has left. If two pieces each halved the
	// damage, 40 would become 20 and then 10.
	ForEachActiveEquipment( [ & ]( AKREquipment& equipment ) { Amount = equipment.DispatchAdjustDamage( Amount, damageType, instigatedBy, damageCauser ); } );
	return Amount;
}

void AKRCharacterPlayer::OnTakeDamage(
	AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	Super::OnTakeDamage( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
	// Starts the waiting time in TickHealthGeneration over again, so repeated hits keep healing
	// away.
	mLastTakeDamageTime = float( GetWorld()->GetTimeSeconds() );
}

// A fraction despite the name: 50 of 200 gives 0.25. Without a component, or with a maximum of
// zero, the result is 0 and nothing is divided.
float AKRCharacterPlayer::GetHealthPercentage() const
{
	return mHealthComponent && mHealthComponent->GetMaxHealth() > 0.f ? mHealthComponent->GetCurrentHealth() / mHealthComponent->GetMaxHealth() : 0.f;
}

void AKRCharacterPlayer::TickHealthGeneration( float deltaSeconds )
{
	if( !mHealthComponent || mHealthComponent->GetCurrentHealth() >= mHealthComponent->GetMaxHealth()
		|| GetWorld()->GetTimeSeconds() - mLastTakeDamageTime < mHealthGenerationWaitTime )
	{
		return;
	}
	// The curve is read at the current health, so the rate changes while the player heals. A rate
	// of 5 restores 0.1 in a tick of 0.02 seconds.
	const float Rate = mHealthGenerationRateOverHealthAmount.GetRichCurveConst()->Eval( mHealthComponent->GetCurrentHealth() );
	if( Rate > 0.f )
	{
		// The health replicates by itself, and announcing the healing would send a reliable multicast in every frame.
		mHealthComponent->Heal( Rate * deltaSeconds, false );
	}
}

void AKRCharacterPlayer::ApplyDamagePostProcess()
{
	constexpr float RisingSpeed = 30.f;
	if( !IsLocallyControlled() )
	{
		return;
	}
	if( mTakeDamagePostProcess )
	{
		mTakeDamagePostProcess->BlendWeight = 1.f;
	}
	mDamageIndicatorSpeed = RisingSpeed;
	// Aims one above the present value, so hits in quick succession add up until the maximum is
	// reached.
	mDesiredDamageIndicator = FMath::Clamp( mCurrentDamageIndicator + 1.f, 0.f, mMaxDamageIndicator );
}

// A hit pulls the indicator up for a single tick, then the target falls back to zero and the slow
// speed takes over. From 0.5 with a target of 1.5, a tick of 0.02 seconds covers 60 percent of the
// way, to 1.1; later ticks of that length each take off 6 percent.
void AKRCharacterPlayer::UpdateDamageIndicator( float deltaSeconds )
{
	constexpr float SinkingSpeed = 3.f;
	mCurrentDamageIndicator = FMath::FInterpTo( mCurrentDamageIndicator, mDesiredDamageIndicator, deltaSeconds, mDamageIndicatorSpeed );
	mDesiredDamageIndicator = 0.f;
	mDamageIndicatorSpeed = SinkingSpeed;
}

void AKRCharacterPlayer::FadeDamageIndicator( float deltaSeconds )
{
	if( mTakeDamagePostProcess && mLastDamageTime >= 0.f )
	{
		float& Weight = mTakeDamagePostProcess->BlendWeight;
		// Loses a share of itself rather than a fixed amount, so it sinks fast at first and ever
		// more slowly later.
		Weight = FMath::Clamp( Weight - 2.f * Weight * deltaSeconds, 0.f, 1.f );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Radiation

bool AKRCharacterPlayer::CanReceiveRadiation_Implementation() const { return GetPlayerState() && !GetPlayerState()->IsInactive(); }

void AKRCharacterPlayer::ReceiveRadiation_Implementation( float amount, float duration, FVector direction, TSubclassOf<UKRDamageType> damageType )
{
	constexpr float ZoneTimeout = 0.5f;
	// No running timer means that the last exposure has ended, so this one is a new start.
	// SetTimer then restarts the half second with each call; when the calls cease,
	// StopReceivingRadiation runs.
	if( !GetWorldTimerManager().IsTimerActive( mRadiationStopTimerHandle ) )
	{
		StartReceivingRadiation();
	}
	GetWorldTimerManager().SetTimer( mRadiationStopTimerHandle, this, &AKRCharacterPlayer::StopReceivingRadiation, ZoneTimeout );

	mRadiationIntensity = amount;
	mRadiationDamageAngle = float( direction.GetSafeNormal().Rotation().Yaw - GetActorRotation().Yaw );
	AccumulateRadiationDamage( duration, damageType );
	// Replication does not call this on the server, so a player who hosts the game needs the
	// direct call.
	if( IsLocallyControlled() )
	{
		OnRep_RadiationIntensity();
	}
}

void AKRCharacterPlayer::AccumulateRadiationDamage( float duration, TSubclassOf<UKRDamageType> damageType )
{
	// Despite their names, both limits serve as a number of intervals per second. With 1 and 5 and
	// an intensity of 0.5, the rate is 3. After 0.9 seconds that makes 2.7 intervals: two are
	// dealt as damage, two thirds of a second are taken off, and about 0.23 seconds wait for the
	// next call. A rate of zero never gets as far as the division.
	const float IntervalsPerSecond = FMath::Lerp( mRadiationMinDamageInterval, mRadiationMaxDamageInterval, mRadiationIntensity );
	mRadiationDamageAccumulator += duration;
	const float NumIntervals = mRadiationDamageAccumulator * IntervalsPerSecond;
	if( NumIntervals > 1.f )
	{
		const float NumWhole = FMath::FloorToFloat( NumIntervals );
		mRadiationDamageAccumulator -= NumWhole / IntervalsPerSecond;
		// Caps the damage of one call after a long exposure. The time of the intervals above the
		// cap has been taken off as well, so they are not dealt later.
		TakeDamage( FMath::Min( NumWhole, mRadiationMaxDamageInterval ) * mRadiationDamagePerInterval, FDamageEvent( damageType ), nullptr, nullptr );
	}
}

void AKRCharacterPlayer::SetInRadioactiveZone( bool isInZone )
{
	mInRadioactiveZone = isInZone;
	if( IsLocallyControlled() )
	{
		OnRep_InRadioactiveZone();
	}
}

void AKRCharacterPlayer::OnRep_InRadioactiveZone()
{
	if( mInRadioactiveZone )
	{
		OnReceiveRadiationStart();
		RadiationIntensityUpdated();
	}
	else
	{
		OnReceiveRadiationStop();
	}
	UpdateGameUIRadiationStatus();
}

void AKRCharacterPlayer::OnRep_RadiationIntensity()
{
	RadiationIntensityUpdated();
	UpdateGameUIRadiationIntensity();
}

void AKRCharacterPlayer::RadiationIntensityUpdated()
{
	constexpr float MaxProtectedSound = 0.01f;
	constexpr float MaxProtectedNoise = 0.15f;
	// Any immunity above zero caps sound and noise, without hiding them completely.
	const bool IsProtected = mRadiationImmunity > 0.f;
	if( FAkAudioDevice* const Audio = FAkAudioDevice::Get() )
	{
		Audio->SetRTPCValue(
			TEXT( "RTPC_Hazard_Radiation" ), IsProtected ? FMath::Min( mRadiationIntensity, MaxProtectedSound ) : mRadiationIntensity, 0, nullptr );
	}
	if( IsValid( mRadiationNoise ) )
	{
		// The noise rises steeply, so that even faint radiation shows.
		const float FullNoise = ( 1.f - FMath::Pow( 1.f - mRadiationIntensity, 100.f ) ) * 0.95f + 0.05f;
		// With no radiation the noise is 0.05, and an intensity of 0.01 already gives about 0.65.
		// Protection holds it at 0.15.
		const float Noise = IsProtected ? FMath::Min( FullNoise, MaxProtectedNoise ) : FullNoise;
		mRadiationNoise->SetScalarParameterValue( TEXT( "Amount" ), Noise );
		mRadiationNoise->SetScalarParameterValue( TEXT( "Vignette" ), Noise );
	}
}

void AKRCharacterPlayer::UpdateGameUIRadiationStatus()
{
	// Dropping a waiting retry first keeps two of them from running side by side. While there is
	// no UI, the function calls itself again in the next tick and reads the zone flag afresh, so
	// the UI learns the latest state.
	GetWorldTimerManager().ClearTimer( mRadiationStatusRetryHandle );
	UKRGameUI* const GameUI = GetGameUI();
	if( !GameUI )
	{
		mRadiationStatusRetryHandle = GetWorldTimerManager().SetTimerForNextTick( this, &AKRCharacterPlayer::UpdateGameUIRadiationStatus );
	}
	else if( mInRadioactiveZone )
	{
		GameUI->OnReceiveRadiationStart();
		UpdateGameUIRadiationIntensity();
	}
	else
	{
		GameUI->OnReceiveRadiationStop();
	}
}

void AKRCharacterPlayer::UpdateGameUIRadiationIntensity()
{
	// Needs no retry: once the UI exists, UpdateGameUIRadiationStatus passes the intensity on if
	// the player is in a zone.
	if( UKRGameUI* const GameUI = GetGameUI() )
	{
		GameUI->OnRadiationIntensityUpdated( mRadiationIntensity, mRadiationImmunity );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Water

bool AKRCharacterPlayer::OverlapsWaterVolume( const FVector& center, bool mustBeInside ) const
{
	FCollisionObjectQueryParams ObjectTypes;
	ObjectTypes.AddObjectTypesToQuery( ECC_WorldStatic );
	ObjectTypes.AddObjectTypesToQuery( ECC_WorldDynamic );
	const UCapsuleComponent* const Capsule = GetCapsuleComponent();
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, center, Capsule->GetComponentQuat(), ObjectTypes, Capsule->GetCollisionShape(),
		FCollisionQueryParams( SCENE_QUERY_STAT( WaterCheck ), false, this ) );

	return Overlaps.ContainsByPredicate(
		[ & ]( const FOverlapResult& overlap )
		{
			const APhysicsVolume* const Volume = Cast<APhysicsVolume>( overlap.GetActor() );
			if( !Volume || !Volume->bWaterVolume )
			{
				return false;
			}
			float SquaredDistance = 0.f;
			FVector ClosestPoint;
			// If the point must be inside, touching the volume with the capsule is not enough: the
			// distance from the centre has to be exactly zero. Volumes that act on contact are the
			// exception. The distance is read only if the query succeeded.
			return !mustBeInside || Volume->bPhysicsOnContact
				|| ( overlap.GetComponent()->GetSquaredDistanceToCollision( center, SquaredDistance, ClosestPoint ) && SquaredDistance == 0.f );
		} );
}

void AKRCharacterPlayer::CheckForWaterVolumeOverlaps()
{
	// The point that is tested is the centre of a crouched capsule, so that crouching does not change the answer.
	const UCapsuleComponent* const Capsule = GetCapsuleComponent();
	FVector Center = Capsule->GetComponentLocation();
	if( const UKRCharacterMovementComponent* const Movement = GetKRMovementComponent() )
	{
		// With half heights of 90 standing and 50 crouched, the point moves down by 40 at a scale
		// of 1; for a crouched capsule the difference is zero. Both give the same height above the
		// feet.
		Center.Z += ( Movement->GetCrouchedHalfHeight() - Capsule->GetUnscaledCapsuleHalfHeight() ) * Capsule->GetComponentScale().Z;
	}

	mIsInWaterVolume = OverlapsWaterVolume( Center, true );
	// Standing up here does not change the tested point, so the next check will not flip back.
	if( mIsInWaterVolume && bIsCrouched )
	{
		UnCrouch();
	}
}

bool AKRCharacterPlayer::IsPlayerInOrAboveWater( const FVector& location ) const
{
	constexpr double CapsuleRise = 100.0;
	// The capsule is centred 100 above the location, and merely touching water counts. The stored
	// flag comes first and saves the query.
	return mIsInWaterVolume || OverlapsWaterVolume( location + FVector::UpVector * CapsuleRise, false );
}
