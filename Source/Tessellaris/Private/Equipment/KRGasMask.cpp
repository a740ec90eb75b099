/*
 * Absorbs listed damage types for the wearer and pays for it with a filter that wears down. Damage
 * is only collected in AdjustDamage_Implementation(). The server's next Tick() takes it off the
 * filter, buys a new filter if needed and decides whether the mask still protects.
 */
#include "Equipment/KRGasMask.h"

#include "Character/KRCharacterPlayer.h"
#include "DamageTypes/KRDamageType.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGasMask )

void AKRGasMask::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRGasMask, mPostProcessEnabled );
	DOREPLIFETIME( AKRGasMask, mFilterCountdown );
}

float AKRGasMask::AdjustDamage_Implementation( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	const float Amount = Super::AdjustDamage_Implementation( damageAmount, damageType, instigatedBy, damageCauser );
	// Compares with the class default object, so a subclass of a listed type does not match.
	const auto Matches = [ damageType ]( const UKRDamageType* listed ) { return listed && listed->GetClass()->GetDefaultObject() == damageType; };
	if( !mCanProtect || !IsEquipped() || !mDamageTypesToProtectAgainst.ContainsByPredicate( Matches ) )
	{
		return Amount;
	}
	mAbsorbedDamage = mAbsorbedDamage.Get( 0.f ) + Amount;
	return 0.f;
}

void AKRGasMask::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !HasAuthority() || !IsEquipped() )
	{
		return;
	}
	if( mAbsorbedDamage )
	{
		WearFilter();
		return;
	}
	// An empty filter still protects if a new one can be paid for; the payment follows in
	// WearFilter() after the next hit.
	mCanProtect = mFilterCountdown > 0.f || CanAffordUse();
	if( mPostProcessTimeLeft > 0.f )
	{
		mPostProcessTimeLeft -= deltaSeconds;
		SetPostProcessEnabled( mPostProcessTimeLeft > 0.f );
	}
}

void AKRGasMask::WearFilter()
{
	constexpr float PostProcessSeconds = 6.f;
	// Damage beyond the filter's rest is dropped: with 5 left and 8 absorbed, the countdown stops
	// at 0 and a new filter starts at its full duration.
	mFilterCountdown = FMath::Max( 0.f, mFilterCountdown - *mAbsorbedDamage );
	mAbsorbedDamage.Reset();
	if( mFilterCountdown <= 0.f && CanAffordUse() )
	{
		if( const AKRGameState* const GameState = AKRGameState::Get( GetWorld() ); GameState && !GameState->GetCheatNoCost() )
		{
			ChargeForUse();
		}
		mFilterCountdown = mFilterDuration;
	}
	mCanProtect = mFilterCountdown > 0.f;
	// Each absorbed hit restarts the time, so the effect ends six seconds after the last one.
	mPostProcessTimeLeft = mCanProtect ? PostProcessSeconds : -1.f;
	SetPostProcessEnabled( mCanProtect );
	FlushItemState();
}

void AKRGasMask::SetPostProcessEnabled( bool enabled )
{
	if( mPostProcessEnabled != enabled )
	{
		mPostProcessEnabled = enabled;
		// The player at the server's own machine gets no replication notify.
		PostProcessEnabled_OnRep();
	}
}

void AKRGasMask::PostProcessEnabled_OnRep()
{
	if( IsLocalInstigator() )
	{
		EnablePostProcessing( mPostProcessEnabled );
	}
}

void AKRGasMask::UnEquip()
{
	if( IsLocalInstigator() )
	{
		EnablePostProcessing( false );
	}
	Super::UnEquip();
}

bool AKRGasMask::IsInGasCloud() const
{
	const AKRCharacterPlayer* const Wearer = GetOwner<AKRCharacterPlayer>();
	return IsValid( Wearer ) && Wearer->GetIsInGasCloud();
}

FKRDynamicStruct AKRGasMask::SaveToItemState_Implementation() const
{
	FKRGasMaskItemState State;
	State.FilterCountdown = mFilterCountdown;
	// An empty struct stands for a used-up filter, so such a mask carries no state.
	return mFilterCountdown > 0.f ? FKRDynamicStruct( State ) : FKRDynamicStruct();
}

void AKRGasMask::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	if( const FKRGasMaskItemState* const State = itemState.GetValueAs<FKRGasMaskItemState>() )
	{
		mFilterCountdown = FMath::Max( State->FilterCountdown, 0.f );
	}
}
