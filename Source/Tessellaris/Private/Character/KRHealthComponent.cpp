/*
 * Keeps an actor's health and turns the engine's damage events into changes of it. On the server,
 * TakeDamage sends the amount through the AdjustDamage listeners and then the damage type
 * modifiers, drops what is too small, and takes the rest from the health. Damage that is survived
 * is announced by multicast, while a death reaches clients through the replicated mIsDead. Point
 * and radial events pass on hit details without touching the health, since the engine raises the
 * general damage event for them as well.
 */
#include "Character/KRHealthComponent.h"

#include "Components/PrimitiveComponent.h"
#include "GameFramework/Actor.h"
#include "GameFramework/Controller.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHealthComponent )

/** A hit that the listeners and modifiers reduce below this amount is ignored. */
static constexpr float MinDamageTaken = 0.0001f;

void UKRHealthComponent::PostLoad()
{
	Super::PostLoad();
	// Starts a loaded component at full health, using the maximum that was loaded with it.
	SetCurrentHealth( mMaxHealth );
}

void UKRHealthComponent::BeginPlay()
{
	Super::BeginPlay();

	AActor* const Owner = GetOwner();
	// The unique variant keeps a second BeginPlay from binding twice, which would take the damage
	// twice.
	Owner->OnTakeAnyDamage.AddUniqueDynamic( this, &UKRHealthComponent::TakeDamage );
	Owner->OnTakePointDamage.AddUniqueDynamic( this, &UKRHealthComponent::TakePointDamage );
	Owner->OnTakeRadialDamage.AddUniqueDynamic( this, &UKRHealthComponent::TakeRadialDamage );
	// Announces a death that was known before play began. OnRep_IsDead stays silent until then, so
	// listeners do not hear of it twice.
	if( mIsDead )
	{
		DeathDelegate.Broadcast( Owner );
	}
}

void UKRHealthComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRHealthComponent, mMaxHealth );
	DOREPLIFETIME( UKRHealthComponent, mCurrentHealth );
	DOREPLIFETIME( UKRHealthComponent, mIsDead );
	DOREPLIFETIME( UKRHealthComponent, mRespawnHealthFactor );
}

// Must not be called: checkNoEntry halts wherever checks are compiled in.
void UKRHealthComponent::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

// ---------------------------------------------------------------------------------------------------------------------
// Health and death

void UKRHealthComponent::SetCurrentHealth( float newHealth )
{
	// Neither limits the value nor handles death, so callers must do both. Listeners are told even
	// if the value is the same.
	mCurrentHealth = newHealth;
	OnHealthChangedDelegate.Broadcast( newHealth );
}

void UKRHealthComponent::SetMaxHealth( float newMaxHealth )
{
	if( mIsDead )
	{
		return;
	}
	// Comes before the sign test, so a tiny negative value is reported as zero.
	if( FMath::IsNearlyZero( newMaxHealth ) )
	{
		UE_LOG( LogTemp, Warning, TEXT( "%s::SetMaxHealth, Trying to set a zero maximum health, bailing out" ), *GetFullNameSafe( GetOwner() ) );
		return;
	}
	if( newMaxHealth < 0.f )
	{
		UE_LOG( LogTemp, Warning, TEXT( "%s::SetMaxHealth, Trying to set a negative maximum health, bailing out" ), *GetFullNameSafe( GetOwner() ) );
		return;
	}

	mMaxHealth = newMaxHealth;
	// Health is cut to a lower maximum but not raised with a higher one. At 100 of 100, a new
	// maximum of 60 leaves 60, and one of 150 leaves 100.
	if( mCurrentHealth > mMaxHealth )
	{
		SetCurrentHealth( mMaxHealth );
	}
}

void UKRHealthComponent::Heal( float healAmount, bool notifyClient )
{
	// At 90 of 100, a heal of 25 applies 10, and that is the amount announced.
	const float Applied = FMath::Min( mMaxHealth - mCurrentHealth, healAmount );
	// The second limit catches float rounding, as adding the difference back may land just above
	// the maximum.
	const float NewHealth = FMath::Min( mCurrentHealth + Applied, mMaxHealth );
	const bool HasChanged = NewHealth != mCurrentHealth;
	SetCurrentHealth( NewHealth );
	if( HasChanged && notifyClient && !mIsDead )
	{
		Multicast_Heal( Applied );
	}
}

void UKRHealthComponent::Kill()
{
	// Set first, so that death listeners already read zero health.
	SetCurrentHealth( 0.f );
	Died();
}

void UKRHealthComponent::Died()
{
	if( !mIsDead )
	{
		// Set before the broadcast, so a listener that calls Kill does not announce the death
		// again.
		mIsDead = true;
		DeathDelegate.Broadcast( GetOwner() );
	}
}

void UKRHealthComponent::ResetHealth()
{
	SetCurrentHealth( mMaxHealth );
	mIsDead = false;
}

void UKRHealthComponent::ResetHealthFromDeath()
{
	// With a maximum of 100 and a factor of 0.3, the actor returns with 30.
	SetCurrentHealth( mMaxHealth * mRespawnHealthFactor );
	mIsDead = false;
}

// Repeats on clients the broadcast that SetCurrentHealth makes on the server.
void UKRHealthComponent::OnRep_CurrentHealth() { OnHealthChangedDelegate.Broadcast( mCurrentHealth ); }

void UKRHealthComponent::OnRep_IsDead()
{
	// A death that arrives with the actor is announced by BeginPlay.
	if( mIsDead && HasBegunPlay() )
	{
		DeathDelegate.Broadcast( GetOwner() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Damage

void UKRHealthComponent::TakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// Written as a negation so that NaN is refused along with zero and negative amounts.
	if( !( damageAmount > 0.f ) || !GetOwner()->HasAuthority() )
	{
		return;
	}

	float Amount = AdjustDamage( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
	// Modifiers build on each other in array order, each receiving the result of the one before.
	for( const FDamageModifier& Modifier : mDamageTypeModifiers )
	{
		if( damageType && Modifier.AppliesTo( damageType->GetClass() ) )
		{
			Amount = Modifier.Apply( Amount );
		}
	}

	// The threshold comes before the cut to the health, or a tiny rest of health could never be taken.
	if( !( Amount >= MinDamageTaken ) || mCurrentHealth <= 0.f )
	{
		return;
	}
	// A hit of 30 at 20 health counts as 20, so the health ends at exactly zero and listeners hear
	// what was really taken.
	Amount = FMath::Min( Amount, mCurrentHealth );

	SetCurrentHealth( mCurrentHealth - Amount );
	if( mCurrentHealth <= 0.f )
	{
		Died();
	}
	// The fatal hit is not announced as damage. This also holds if a health listener killed the
	// owner during the broadcast above.
	if( !mIsDead )
	{
		Multicast_TakeDamage( damagedActor, Amount, damageType, instigatedBy, damageCauser );
	}
}

// Passes on the damage as the engine reports it, before listeners and modifiers, so it can differ
// from the amount that TakeDamage announces.
void UKRHealthComponent::TakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
	FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser )
{
	Multicast_TakePointDamage( damagedActor, damage, instigatedBy, hitLocation, hitComponent, boneName, shotFromDirection, damageType, damageCauser );
}

void UKRHealthComponent::TakeRadialDamage( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation, const FHitResult& hitInfo,
	AController* instigatedBy, AActor* damageCauser )
{
	Multicast_TakeRadialDamage( damagedActor, damage, damageType, hitLocation, hitInfo, instigatedBy, damageCauser );
}

float UKRHealthComponent::AdjustDamage(
	AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	mOnAdjustDamage.RemoveAll( []( const FAdjustDamageDelegate& listener ) { return !listener.IsBound(); } );

	// A listener may remove or destroy itself and others.
	const TArray<FAdjustDamageDelegate, TInlineAllocator<4>> Listeners( mOnAdjustDamage );
	// Goes from the last entry to the first, and each listener receives the amount that the one
	// before returned.
	for( int32 Index = Listeners.Num() - 1; Index >= 0; --Index )
	{
		// Looks in the live array as well, so a listener that was removed during this round is
		// skipped. One added during the round waits for the next damage.
		if( Listeners[ Index ].IsBound() && mOnAdjustDamage.Contains( Listeners[ Index ] ) )
		{
			damageAmount = Listeners[ Index ].Execute( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
		}
	}
	return damageAmount;
}

void UKRHealthComponent::RemoveDamageModifiersOfType( TSubclassOf<UKRDamageType> dmgType, bool includeSubClasses )
{
	// With subclasses, a null type removes nothing. Without them, the class pointers must be
	// equal, so modifiers for a child class stay.
	mDamageTypeModifiers.RemoveAll( [ & ]( const FDamageModifier& modifier )
		{ return includeSubClasses ? dmgType && modifier.DamageType && modifier.DamageType->IsChildOf( dmgType ) : *modifier.DamageType == *dmgType; } );
}

void UKRHealthComponent::RemoveDamageModifiersAppliedFromObject( UObject* applyingObject )
{
	mDamageTypeModifiers.RemoveAll( [ applyingObject ]( const FDamageModifier& modifier ) { return modifier.AppliedBy == applyingObject; } );
}

void UKRHealthComponent::Multicast_TakeDamage_Implementation(
	AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	OnTakeAnyDamageDelegate.Broadcast( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
}

void UKRHealthComponent::Multicast_TakePointDamage_Implementation( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation,
	UPrimitiveComponent* hitComponent, FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser )
{
	OnTakePointDamageDelegate.Broadcast( damagedActor, damage, instigatedBy, hitLocation, hitComponent, boneName, shotFromDirection, damageType, damageCauser );
}

void UKRHealthComponent::Multicast_TakeRadialDamage_Implementation( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation,
	const FHitResult& hitInfo, AController* instigatedBy, AActor* damageCauser )
{
	OnTakeRadialDamageDelegate.Broadcast( damagedActor, damage, damageType, hitLocation, hitInfo, instigatedBy, damageCauser );
}

// Receives the amount really applied, which is less than the requested one when the heal would
// pass the maximum.
void UKRHealthComponent::Multicast_Heal_Implementation( float amount ) { OnHealDelegate.Broadcast( amount ); }
