/*
 * Follows damage to a character from the raw amount to its effects. TakeDamage scales the amount,
 * passes it to the engine, and then applies momentum and tells the AI's sense of damage. The
 * OnTake handlers leave the amount alone and turn a hit into animation, sound and hit feedback. A
 * fall joins the same path, because Landed converts the speed of impact into a call of TakeDamage.
 * After death, a timer that re-arms itself decides when the body may go.
 */
#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterAnimInstance.h"
#include "Character/KRCharacterBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "KRGameplayEventTags.h"
#include "Perception/AISense_Damage.h"
#include "Player/KRPlayerController.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRVehicle.h"

// ---------------------------------------------------------------------------------------------------------------------
// Taking damage

float AKRCharacterBase::TakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser )
{
	// An ignored type leaves before the engine hears of the damage, so it causes no momentum and
	// no report to the AI either. The class itself is compared, so a subclass of an ignored type
	// still hurts.
	if( mIgnoredDamageTypes.Contains( damageEvent.DamageTypeClass ) )
	{
		return 0.f;
	}
	if( Cast<AKRVehicle>( damageCauser ) )
	{
		damage *= mVehicleDamageMultiplier;
	}

	FHitResult Hit;
	FVector ImpulseDirection;
	// A plain damage event, such as that of a fall, yields no bone name and the actor's own
	// location as the point of impact.
	damageEvent.GetBestHitInfo( this, eventInstigator, Hit, ImpulseDirection );
	damage = ApplyBoneModifiers( damage, damageEvent.DamageTypeClass, Hit );

	// APawn returns 0 on a client and for a pawn that cannot be damaged. Nothing below may happen
	// then, so the test uses the returned amount and not the one passed in.
	const float ActualDamage = APawn::TakeDamage( damage, damageEvent, eventInstigator, damageCauser );
	if( ActualDamage > 0.f )
	{
		APawn* const InstigatorPawn = eventInstigator ? eventInstigator->GetPawn() : nullptr;
		ApplyDamageMomentum( ActualDamage, damageEvent, InstigatorPawn, damageCauser );
		UAISense_Damage::ReportDamageEvent( this, this, InstigatorPawn, ActualDamage, Hit.ImpactPoint, GetActorLocation() );
	}
	return ActualDamage;
}

// Runs through the modifiers in array order and feeds the result of one match into the next, so
// several can stack. mNormalDamageMultiplier replaces them where none matches: with 0.5, a hit of
// 40 on an unlisted bone becomes 20, while a listed bone never sees that factor.
float AKRCharacterBase::ApplyBoneModifiers( float damage, const UClass* damageTypeClass, const FHitResult& hit ) const
{
	const USkeletalMeshComponent* const HitMesh = Cast<USkeletalMeshComponent>( hit.GetComponent() );
	bool AnyApplied = false;
	for( const FBoneDamageModifier& Modifier : mBoneDamageModifiers )
	{
		if( Modifier.AppliesTo( damageTypeClass, hit.BoneName, HitMesh ) )
		{
			damage = Modifier.Apply( damage );
			AnyApplied = true;
		}
	}
	return AnyApplied ? damage : damage * mNormalDamageMultiplier;
}

void AKRCharacterBase::ApplyDamageMomentum( float damageTaken, const FDamageEvent& damageEvent, APawn* pawnInstigator, AActor* damageCauser )
{
	// The flag suppresses the push alone. The damage has been dealt by the time TakeDamage calls
	// this.
	if( mApplyDamageMomentum )
	{
		Super::ApplyDamageMomentum( damageTaken, damageEvent, pawnInstigator, damageCauser );
	}
}

float AKRCharacterBase::AdjustDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// The event's answer replaces the amount outright. Without the flag, the amount passes through
	// unchanged.
	return mImplementsReceivedAdjustDamage ? static_cast<float>( ReceivedAdjustDamage( damageAmount, damageType, instigatedBy, damageCauser ) ) : damageAmount;
}

// ---------------------------------------------------------------------------------------------------------------------
// Reactions

UKRCharacterAnimInstance* AKRCharacterBase::GetCharacterAnimInstance() const
{
	return GetMesh() ? Cast<UKRCharacterAnimInstance>( GetMesh()->GetAnimInstance() ) : nullptr;
}

void AKRCharacterBase::OnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	NotifyOnTakeDamage( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
	if( UKRCharacterAnimInstance* const Animation = GetCharacterAnimInstance() )
	{
		Animation->OnAnyDamageTaken();
	}
	// A blow that leaves no health plays no hurt sound.
	if( mTakeDamageSound && mHealthComponent->GetCurrentHealth() > 0.f )
	{
		UAkGameplayStatics::PostEvent( mTakeDamageSound, this );
	}
}

void AKRCharacterBase::OnTakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
	FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser )
{
	NotifyOnTakePointDamage( damagedActor, damage, instigatedBy, hitLocation, hitComponent, boneName, shotFromDirection, damageType, damageCauser );
	if( UKRCharacterAnimInstance* const Animation = GetCharacterAnimInstance() )
	{
		Animation->OnPointDamageTaken( shotFromDirection );
	}
	GiveHitFeedback( ClassifyHit( damageType ? damageType->GetClass() : nullptr, boneName ), hitLocation, instigatedBy, damageCauser );
}

void AKRCharacterBase::OnTakeRadialDamage( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation, const FHitResult& hitInfo,
	AController* instigatedBy, AActor* damageCauser )
{
	NotifyOnTakeRadialDamage( damagedActor, damage, instigatedBy, damageType, damageCauser );
	if( UKRCharacterAnimInstance* const Animation = GetCharacterAnimInstance() )
	{
		Animation->OnRadialDamageTaken();
	}
	// An explosion names no single bone, so it counts as a normal hit and skips ClassifyHit.
	GiveHitFeedback( EHitFeedbackType::Normal, hitLocation, instigatedBy, damageCauser );
}

// Picks one modifier to show to the player, although ApplyBoneModifiers may have applied several.
// The last match in the array wins: if entry 0 is armor and entry 2 a weak spot, and both match,
// the hit shows as a weak spot. The order of the array therefore matters here as well.
EHitFeedbackType AKRCharacterBase::ClassifyHit( const UClass* damageTypeClass, FName boneName ) const
{
	const int32 LastMatch = mBoneDamageModifiers.FindLastByPredicate(
		[ & ]( const FBoneDamageModifier& modifier ) { return modifier.AppliesTo( damageTypeClass, boneName, GetMesh3P() ); } );
	if( LastMatch == INDEX_NONE )
	{
		return EHitFeedbackType::Normal;
	}
	const FBoneDamageModifier& Modifier = mBoneDamageModifiers[ LastMatch ];
	if( Modifier.IsWeakSpot() )
	{
		return EHitFeedbackType::WeakSpot;
	}
	return Modifier.IsArmor() ? EHitFeedbackType::Armor : EHitFeedbackType::Normal;
}

void AKRCharacterBase::GiveHitFeedback( EHitFeedbackType type, const FVector& hitLocation, AController* instigatedBy, AActor* damageCauser )
{
	switch( type )
	{
	case EHitFeedbackType::Normal: NotifyOnNormalHit( hitLocation ); break;
	case EHitFeedbackType::WeakSpot: NotifyOnWeakspotHit( hitLocation ); break;
	case EHitFeedbackType::Armor: NotifyOnArmorHit( hitLocation ); break;
	}

	// The player's own machine gets here too. Telling him there as well would show each hit twice.
	AKRPlayerController* const Player = Cast<AKRPlayerController>( instigatedBy );
	// Damage without an instigator, or from an AI controller, has no player to tell, and the cast
	// gives null.
	if( IsValid( Player ) && HasAuthority() )
	{
		Player->Client_NotifyHitFeedback( type, damageCauser, this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Falls

void AKRCharacterBase::Landed( const FHitResult& hit )
{
	static const FName SoftLandingTag( TEXT( "SoftLanding" ) );

	Super::Landed( hit );
	// The engine calls Landed before it leaves the falling mode, so the velocity still holds the
	// speed of impact. Ground without a valid component counts as hard.
	if( !IsValid( hit.GetComponent() ) || !hit.GetComponent()->ComponentHasTag( SoftLandingTag ) )
	{
		CheckFallDamage( static_cast<float>( GetVelocity().Z ) );
	}
}

int32 AKRCharacterBase::CalculateFallDamage_Implementation( float zSpeed ) const
{
	const UCurveFloat* const Curve = mFallDamageCurveOverride ? mFallDamageCurveOverride : mFallDamageCurve;
	// The speed of a fall is negative, but the curve is read at its absolute value. Fractions are
	// cut off: a curve value of 12.9 costs 12, and 0.9 costs nothing.
	return Curve ? FMath::TruncToInt( Curve->GetFloatValue( FMath::Abs( zSpeed ) ) ) : 0;
}

void AKRCharacterBase::CheckFallDamage( float zSpeed )
{
	if( !HasAuthority() )
	{
		return;
	}
	const float Damage = static_cast<float>( CalculateFallDamage( zSpeed ) );
	if( Damage <= 0.f || !mFallDamageDamageType )
	{
		return;
	}

	// Must run before TakeDamage, which changes the health that is read here. A health of 35 and a
	// damage of 34 leave 1 and match; 35.5 leaves 1.5 and does not.
	if( IsA<AKRCharacterPlayer>() && FMath::IsNearlyEqual( mHealthComponent->GetCurrentHealth() - Damage, 1.f, 0.1f ) )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::SurvivedOn1HPAfterFall, Cast<AKRPlayerController>( GetController() ) );
	}
	// The character is its own damage causer and there is no instigator. The amount still passes
	// the ignored types and the multipliers in TakeDamage.
	TakeDamage( Damage, FDamageEvent( mFallDamageDamageType ), nullptr, this );
}

// ---------------------------------------------------------------------------------------------------------------------
// Death

bool AKRCharacterBase::IsAliveAndWell() const { return !IsValid( mHealthComponent ) || !mHealthComponent->IsDead(); }

void AKRCharacterBase::Died( AActor* thisActor )
{
	AKRPlayerController* const Player = Cast<AKRPlayerController>( GetController() );
	if( IsValid( Player ) )
	{
		Player->OnControlledCharacterDied( this );
	}
	ReceiveDied();
	if( mKeepBodyAfterDeath )
	{
		return;
	}

	// CheckIfShouldDestroy measures the age of the body from this time, so it has to be set before
	// the timer starts.
	mDeathTime = static_cast<float>( GetWorld()->GetTimeSeconds() );
	ForceNetUpdate();
	if( HasAuthority() )
	{
		SetupDestroyTimer();
	}
}

void AKRCharacterBase::SetupDestroyTimer()
{
	// The timer fires once, so CheckIfShouldDestroy has to start it again for as long as the body
	// stays. The engine sets no timer for a rate of zero or less.
	GetWorldTimerManager().SetTimer( mDestroyTimerHandle, this, &AKRCharacterBase::CheckIfShouldDestroy, mDeathRemoveCheckTime );
}

void AKRCharacterBase::CheckIfShouldDestroy()
{
	if( mKeepBodyAfterDeath )
	{
		return;
	}
	// A body stays while it is both recent and in view. With a limit of 60 seconds and a check
	// every 5, one that is watched throughout survives the check at 60 and goes at about 65. One
	// that nobody faces goes at the first check.
	if( GetWorld()->GetTimeSeconds() - mDeathTime <= mMaxDeathStayTime && IsInFrontOfAnyPlayer() )
	{
		SetupDestroyTimer();
	}
	else
	{
		Destroy();
	}
}

bool AKRCharacterBase::IsInFrontOfAnyPlayer() const
{
	for( auto It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APlayerController* const Player = It->Get() )
		{
			FVector ViewLocation;
			FRotator ViewRotation;
			Player->GetActorEyesViewPoint( ViewLocation, ViewRotation );
			// A positive product means the half of space ahead of the viewer. Distance, field of
			// view and walls play no part, so a body behind a wall still counts as seen.
			if( FVector::DotProduct( ( GetActorLocation() - ViewLocation ).GetSafeNormal(), ViewRotation.Vector() ) > 0.0 )
			{
				return true;
			}
		}
	}
	return false;
}
