/*
 * Burns fuel items from the wearer's inventory to push him up while he falls. His own machine
 * decides each tick whether to thrust and tells the server, which drains the level in use and
 * refills it on the ground. The selected fuel is the player's wish; the current fuel is what the
 * server picks from the items carried. Each change of the current type also rewrites the item in
 * the use cost, so that payment takes the right fuel.
 */
#include "Equipment/KRJetPack.h"

#include "AI/KRNoise.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRJetPackFuelParameters.h"
#include "Input/KREnhancedInputComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJetPack )

AKRJetPack::AKRJetPack()
{
	mEquipmentSlot = EEquipmentSlot::ES_BACK;
	mBackAnimation = EBackEquipment::BE_Jetpack;
}

void AKRJetPack::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRJetPack, mIsThrusting );
	DOREPLIFETIME( AKRJetPack, mCurrentFuel );
	DOREPLIFETIME( AKRJetPack, mCurrentFuelType );
	DOREPLIFETIME( AKRJetPack, mSelectedFuelType );
}

// Null while nobody wears the pack. CheckCanThrust() and IsOnGround() use the result without a
// test and rely on the check in Tick().
UKRCharacterMovementComponent* AKRJetPack::GetWearerMovement() const { return IsEquipped() ? mPlayerCharacter->GetKRMovementComponent() : nullptr; }

void AKRJetPack::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !GetWearerMovement() )
	{
		return;
	}
	if( HasAuthority() )
	{
		if( IsOnGround() )
		{
			RegenerateFuel( deltaSeconds );
		}
		if( mIsThrusting )
		{
			ConsumeFuel( deltaSeconds );
		}
	}
	if( IsLocalInstigator() )
	{
		mThrustCooldown = FMath::Max( mThrustCooldown - deltaSeconds, 0.f );
		// Asked again each tick, so thrust ends by itself when the fuel runs out or the wearer
		// lands, even with the key held down.
		SetIsThrusting( mWantsToThrust && CheckCanThrust() );
	}
}

void AKRJetPack::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	// The other players' machines neither choose fuel nor list it, so they do not listen to the
	// inventory.
	if( !HasAuthority() && !IsLocalInstigator() )
	{
		return;
	}
	character->GetInventory()->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRJetPack::OnInventoryChanged );
	character->GetInventory()->OnItemRemovedDelegate.AddUniqueDynamic( this, &AKRJetPack::OnInventoryChanged );
	// Called even though the type has not changed. It sets the item in the cost for the present
	// type, which PickPreferredFuelTypeFromInventory() does only for a new one.
	OnRep_CurrentFuelType();
	PickPreferredFuelTypeFromInventory();

	// The recipe manager may not exist yet. UnEquip() has to withdraw this request, or it could
	// subscribe a pack that is no longer worn.
	UKRWhenReady::Call( this, [ this ]( AKRRecipeManager& ) { SubscribeToRecipeManager(); } );
	UpdateAvailableFuelTypes();
}

void AKRJetPack::UnEquip()
{
	if( IsEquipped() )
	{
		mPlayerCharacter->GetInventory()->OnItemAddedDelegate.RemoveAll( this );
		mPlayerCharacter->GetInventory()->OnItemRemovedDelegate.RemoveAll( this );
	}
	UKRWhenReady::Forget( this );
	if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		Recipes->mOnRecipeAvailable.RemoveAll( this );
	}
	if( HasAuthority() )
	{
		SetIsThrusting( false );
	}
	mWantsToThrust = false; // The release of the key will not arrive any more.
	Super::UnEquip();
}

// ---------------------------------------------------------------------------------------------------------------------
// Thrust

void AKRJetPack::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		// Triggered reports the held key and Completed its release. Without the second,
		// mWantsToThrust would stay set.
		for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
		{
			Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Jump, Event, this, &AKRJetPack::Input_Thrust );
		}
	}
}

void AKRJetPack::Input_Thrust( const FInputActionValue& actionValue ) { mWantsToThrust = actionValue.IsNonZero(); }

bool AKRJetPack::CheckCanThrust() const
{
	const UKRCharacterMovementComponent& Movement = *GetWearerMovement();
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	// The wait after a jump keeps a normal jump from burning fuel: with a time of 0.3, a jump at
	// second 5.0 allows thrust from 5.3 on.
	return Fuel && mCurrentFuel > 0.f && mThrustCooldown <= 0.f && Movement.IsFalling()
		&& GetWorld()->GetTimeSeconds() - Movement.GetLastJumpTimeStamp() >= Fuel->mJumpBeforeThrustTime;
}

void AKRJetPack::SetIsThrusting( bool isThrusting )
{
	if( mIsThrusting == isThrusting )
	{
		return;
	}
	mIsThrusting = isThrusting;
	// While the client replays saved moves, only the flag may change. A server call, effects or
	// noise would repeat something that has already happened.
	if( mPlayerCharacter && mPlayerCharacter->bClientUpdating )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetIsThrusting( isThrusting );
	}
	OnRep_IsThrusting();
	UpdateThrustNoise();
}

// Takes the same path as on the client. With authority the call is not sent on, so it ends here.
void AKRJetPack::Server_SetIsThrusting_Implementation( bool newIsThrusting ) { SetIsThrusting( newIsThrusting ); }

void AKRJetPack::OnRep_IsThrusting() { mIsThrusting ? OnStartThrusting() : OnStopThrusting(); }

void AKRJetPack::UpdateThrustNoise()
{
	if( HasAuthority() && IsEquipped() && mIsThrusting && mActiveNoise )
	{
		UKRNoise::MakeNoiseOfType( mActiveNoise, mPlayerCharacter, GetActorLocation() );
		// The timer fires once and is set again by each noise, so the chain breaks at the first
		// call after the thrust has ended. Using the same handle keeps a quick restart from
		// running two chains.
		GetWorldTimerManager().SetTimer( mActiveNoiseTimerHandle, this, &AKRJetPack::UpdateThrustNoise, mActiveNoiseFrequency, false );
	}
}

void AKRJetPack::CalculateVelocityWhenThrusting( FVector& velocity, float deltaTime ) const
{
	// The client decides when to thrust. It may not know yet that the fuel has run out.
	const UKRJetPackFuelParameters* const Fuel = mCurrentFuel > 0.f ? GetFuelParameters( mCurrentFuelType ) : nullptr;
	if( !Fuel )
	{
		return;
	}
	float Factor = 1.f;
	// Thrust is weaker in a fast climb and stronger in a fast fall. With a power of 2000, a limit
	// of 1000, a damper of 0.5 and a step of 0.02, a Z velocity of 1200 gains 20, one of -1200
	// gains 60, and one between the limits gains 40.
	if( velocity.Z >= Fuel->mVelocityZExtreme )
	{
		Factor -= Fuel->mVelocityZExtremeDamper;
	}
	else if( velocity.Z <= -Fuel->mVelocityZExtreme )
	{
		Factor += Fuel->mVelocityZExtremeDamper;
	}
	velocity.Z += deltaTime * Fuel->mThrustPower * Factor;
}

float AKRJetPack::BoostAirControl( float deltaTime, float tickAirControl, const FVector& fallAcceleration ) const
{
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	// The larger value wins, so fuel can improve the air control but never lower it.
	return Fuel ? FMath::Max( tickAirControl, Fuel->mThrustAirControl ) : tickAirControl;
}

// ---------------------------------------------------------------------------------------------------------------------
// The fuel level

const UKRJetPackFuelParameters* AKRJetPack::GetFuelParameters( int32 fuelType ) const
{
	// Null for INDEX_NONE, for an index past the end and for an empty entry. Callers treat all
	// three as no fuel.
	return mAllowedFuelTypes.IsValidIndex( fuelType ) ? mAllowedFuelTypes[ fuelType ].Get() : nullptr;
}

bool AKRJetPack::IsOnGround() const
{
	const UKRCharacterMovementComponent& Movement = *GetWearerMovement();
	// Any mode other than these three counts as ground and lets the pack refill.
	return !Movement.IsFalling() && !Movement.IsFlying() && !Movement.IsParachuting();
}

void AKRJetPack::SetCurrentFuel( float newFuel )
{
	// The level is a share from 0 to 1. Only a real change is announced and written to the item.
	newFuel = FMath::Clamp( newFuel, 0.f, 1.f );
	if( newFuel != mCurrentFuel )
	{
		mCurrentFuel = newFuel;
		OnRep_CurrentFuel();
		FlushItemState();
	}
}

void AKRJetPack::OnRep_CurrentFuel()
{
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	if( Fuel && mCurrentFuel <= 0.f )
	{
		// Reached by a direct call on the server and by replication on the client. Only the
		// wearer's own machine counts the cooldown down and tests it.
		mThrustCooldown = Fuel->mThrustCooldownDefault;
	}
	mOnBurnPercentChanged.Broadcast( mCurrentFuel );
}

void AKRJetPack::ConsumeFuel( float deltaTime )
{
	if( const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType ) )
	{
		// With a maximum of 1 and a consume rate of 0.25, a full level lasts four seconds.
		SetCurrentFuel( mCurrentFuel - Fuel->mMaxFuel * Fuel->mFuelConsumeRate * deltaTime );
	}
}

void AKRJetPack::RegenerateFuel( float deltaTime )
{
	constexpr float SnapDistance = 0.01f;
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	// mFuelWorth is both the level that is filled up to and the amount that one charge adds to the
	// buffer.
	if( !Fuel || mCurrentFuel >= Fuel->mFuelWorth )
	{
		return;
	}
	const float Missing = Fuel->mFuelWorth - mCurrentFuel;
	float Amount = FMath::Min( Fuel->mMaxFuel * Fuel->mFuelRegenRate * deltaTime, Missing );
	// The buffer holds fuel that is paid for but not yet filled in. Filling from 0.4 to 1 uses 0.6
	// of a charge of 1, and the other 0.4 waits for the next refill.
	if( mFuelBuffer >= Amount || mFuelBuffer > 0.f )
	{
		if( mFuelBuffer < Amount )
		{
			// A buffer too small for this step is emptied. If that would leave a gap of at most
			// 0.01, the gap is closed too, to avoid paying for a tiny rest: with 0.025 missing and
			// 0.02 in the buffer, 0.025 is filled in and the buffer goes to -0.005.
			Amount = Missing - mFuelBuffer <= SnapDistance ? Missing : mFuelBuffer;
		}
		// What the last step has filled in too much is taken from the next charge.
		mFuelBuffer -= Amount;
		SetCurrentFuel( mCurrentFuel + Amount );
	}
	else if( CanAffordUse() )
	{
		const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
		if( !GameState || !GameState->GetCheatNoCost() )
		{
			ChargeForUse();
		}
		// Added to the buffer and not assigned, so that a negative rest is paid back. The level
		// itself rises from the next tick on.
		mFuelBuffer += Fuel->mFuelWorth;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The type of fuel

int32 AKRJetPack::FindFuelType( const UClass* itemClass ) const
{
	// Gives INDEX_NONE for a null class and for an item that is no allowed fuel.
	return mAllowedFuelTypes.IndexOfByPredicate(
		[ itemClass ]( const UKRJetPackFuelParameters* fuel ) { return fuel && itemClass && fuel->mFuelTypeDesc == itemClass; } );
}

void AKRJetPack::SetSelectedFuelType( int32 newSelectedFuelType )
{
	// Also turns away INDEX_NONE, so choosing an item that is no fuel through
	// SetSelectedConsumableType() has no effect.
	if( newSelectedFuelType == mSelectedFuelType || !GetFuelParameters( newSelectedFuelType ) )
	{
		return;
	}
	// The client stores its choice at once and sends it as well, because only the server may
	// change the current type that follows from it.
	if( !HasAuthority() )
	{
		Server_SetSelectedFuelType( newSelectedFuelType );
	}
	mSelectedFuelType = newSelectedFuelType;
	FlushItemState();
	PickPreferredFuelTypeFromInventory();
}

void AKRJetPack::Server_SetSelectedFuelType_Implementation( int32 newSelectedFuelType ) { SetSelectedFuelType( newSelectedFuelType ); }

TSubclassOf<UKRItemDescriptor> AKRJetPack::GetSelectedConsumableType() const
{
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mSelectedFuelType );
	return Fuel ? Fuel->mFuelTypeDesc : nullptr;
}

void AKRJetPack::SetSelectedConsumableType( TSubclassOf<UKRItemDescriptor> selectedConsumableType )
{
	SetSelectedFuelType( FindFuelType( selectedConsumableType ) );
}

bool AKRJetPack::HasEnoughFuelInInventory( TSubclassOf<UKRItemDescriptor> fuelClass ) const
{
	// Fuel counts as carried only if it covers one use. Without a cost entry, the amount asked for
	// is 0.
	const int32 Amount = mCostToUse.IsEmpty() ? 0 : mCostToUse[ 0 ].Amount;
	return fuelClass && IsEquipped() && mPlayerCharacter->GetInventory()->HasItems( fuelClass, Amount );
}

int32 AKRJetPack::FindPreferredFuelTypeFromInventory() const
{
	const auto IsCarried = [ this ]( const UKRJetPackFuelParameters* fuel ) { return fuel && HasEnoughFuelInInventory( fuel->mFuelTypeDesc ); };
	// The player's choice comes first, then the first carried fuel in the order of
	// mAllowedFuelTypes. With 2 selected but only 1 carried, the result is 1. With nothing carried
	// the current type stays, so an empty inventory causes no switch.
	if( IsCarried( GetFuelParameters( mSelectedFuelType ) ) )
	{
		return mSelectedFuelType;
	}
	const int32 FirstCarried = mAllowedFuelTypes.IndexOfByPredicate( IsCarried );
	return FirstCarried != INDEX_NONE ? FirstCarried : mCurrentFuelType;
}

void AKRJetPack::PickPreferredFuelTypeFromInventory()
{
	const int32 Preferred = FindPreferredFuelTypeFromInventory();
	if( HasAuthority() && Preferred != mCurrentFuelType && GetFuelParameters( Preferred ) )
	{
		mCurrentFuelType = Preferred;
		OnRep_CurrentFuelType();
		FlushItemState();
	}
}

void AKRJetPack::OnRep_CurrentFuelType()
{
	mOnFuelTypeChanged.Broadcast( mCurrentFuelType );
	UpdateCurrentFuelAmount();
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	if( mCostToUse.IsEmpty() )
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s has no cost to use, so it burns no items." ), *GetName() );
	}
	else if( Fuel )
	{
		// Only the item class follows the fuel; the amount stays as configured.
		mCostToUse[ 0 ].ItemClass = Fuel->mFuelTypeDesc;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The types that the player can choose from

void AKRJetPack::OnInventoryChanged( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* targetInventory )
{
	// Items that are no fuel are ignored, as the inventory reports everything added or removed.
	if( FindFuelType( itemClass ) != INDEX_NONE )
	{
		UpdateAvailableFuelTypes();
		PickPreferredFuelTypeFromInventory();
		// Needed when the type stays the same but its count has changed. After a switch,
		// OnRep_CurrentFuelType() has already done this and nothing is broadcast twice.
		UpdateCurrentFuelAmount();
	}
}

void AKRJetPack::UpdateCurrentFuelAmount()
{
	const UKRJetPackFuelParameters* const Fuel = GetFuelParameters( mCurrentFuelType );
	const int32 Amount = Fuel && Fuel->mFuelTypeDesc && IsEquipped() ? mPlayerCharacter->GetInventory()->GetNumItems( Fuel->mFuelTypeDesc ) : 0;
	if( Amount != mCachedFuelAmount )
	{
		mCachedFuelAmount = Amount;
		mOnFuelAmountChanged.Broadcast( Amount );
	}
}

void AKRJetPack::UpdateAvailableFuelTypes()
{
	mAvailableFuelTypes.Reset();
	for( const UKRJetPackFuelParameters* const Fuel : mAllowedFuelTypes )
	{
		// One item is enough to be listed, while HasEnoughFuelInInventory() asks for the full
		// cost. With a cost of 2, a single item can be chosen but is not burnt.
		if( Fuel && Fuel->mFuelTypeDesc && mPlayerCharacter->GetInventory()->HasItems( Fuel->mFuelTypeDesc, 1 ) )
		{
			mAvailableFuelTypes.Add( Fuel->mFuelTypeDesc );
		}
	}
}

static void SortFuelTypes( TArray<TSubclassOf<UKRItemDescriptor>>& fuelTypes )
{
	// Sorting by path gives the same order whatever the order of unlocking or collecting. Entries
	// must not be null.
	fuelTypes.Sort( []( const TSubclassOf<UKRItemDescriptor>& a, const TSubclassOf<UKRItemDescriptor>& b ) { return a->GetPathName() < b->GetPathName(); } );
}

void AKRJetPack::SubscribeToRecipeManager()
{
	if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		// Reads the recipes that are already available; the event then reports the later ones. The
		// manager must exist here, since UpdateUnlockedFuelTypes() uses it without a test.
		UpdateUnlockedFuelTypes();
		Recipes->mOnRecipeAvailable.AddUniqueDynamic( this, &AKRJetPack::OnRecipeUnlocked );
	}
}

void AKRJetPack::UpdateUnlockedFuelTypes()
{
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	AKRRecipeManager::Get( GetWorld() )->GetAllAvailableRecipes( Recipes );
	mUnlockedFuelTypes.Reset();
	for( const TSubclassOf<UKRRecipe>& Recipe : Recipes )
	{
		OnRecipeUnlocked( Recipe );
	}
}

void AKRJetPack::OnRecipeUnlocked( TSubclassOf<UKRRecipe> recipe )
{
	for( const FItemAmount& Product : UKRRecipe::GetProducts( recipe ) )
	{
		if( FindFuelType( Product.ItemClass ) != INDEX_NONE )
		{
			// Several recipes can make the same fuel, and it should be listed once.
			mUnlockedFuelTypes.AddUnique( Product.ItemClass );
		}
	}
	SortFuelTypes( mUnlockedFuelTypes );
}

void AKRJetPack::GetSupportedConsumableTypes( TArray<TSubclassOf<UKRItemDescriptor>>& out_itemDescriptors ) const
{
	out_itemDescriptors.Append( mUnlockedFuelTypes );
	// Adds fuel that is carried without its recipe being unlocked, so the player can choose it
	// too.
	for( const TSubclassOf<UKRItemDescriptor>& FuelType : mAvailableFuelTypes )
	{
		out_itemDescriptors.AddUnique( FuelType );
	}
	SortFuelTypes( out_itemDescriptors );
}

// ---------------------------------------------------------------------------------------------------------------------
// The item state

FKRDynamicStruct AKRJetPack::SaveToItemState_Implementation() const
{
	// An empty pack with the first fuel selected matches the defaults and needs no state.
	if( mCurrentFuel <= 0.f && mSelectedFuelType == 0 )
	{
		return FKRDynamicStruct();
	}
	FKRJetPackItemState State;
	State.CurrentFuel = mCurrentFuel;
	State.CurrentFuelType = mCurrentFuelType;
	State.SelectedFuelType = mSelectedFuelType;
	return FKRDynamicStruct( State );
}

void AKRJetPack::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	// A state of another type, or an empty one, leaves the pack as it is.
	if( const FKRJetPackItemState* const State = itemState.GetValueAs<FKRJetPackItemState>() )
	{
		mCurrentFuel = FMath::Max( State->CurrentFuel, 0.f );
		mSelectedFuelType = FMath::Clamp( State->SelectedFuelType, 0, mAllowedFuelTypes.Num() );
		mCurrentFuelType = FMath::Clamp( State->CurrentFuelType, 0, mAllowedFuelTypes.Num() );
		// The level is assigned directly and announced by hand, because SetCurrentFuel() would
		// write the item state back in the middle of loading.
		mOnBurnPercentChanged.Broadcast( mCurrentFuel );
		OnRep_CurrentFuelType();
	}
}
