/*
 * Base of the hotbar shortcuts: ties a shortcut to the hotbar that is its outer, runs its setup
 * and teardown in pairs, and announces changes. World, owning actor and remote calls are all
 * reached through that hotbar. After setup, OnClientSubsystemsValid is called through
 * UKRWhenReady. UpdateActiveShortcut compares the current state with cached values and broadcasts
 * differences, so it has to be called repeatedly. A new binding is held in a replicated flag until
 * somebody listens for it.
 */
#include "Player/KRHotbarShortcut.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerHotbar.h"
#include "Replication/KRSubObjectCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHotbarShortcut )

UKRPlayerHotbar* UKRHotbarShortcut::GetOwningHotbar() const
{
	// Class defaults and archetypes belong to no player's hotbar, so they also have no owning
	// actor and no world.
	return HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) ? nullptr : Cast<UKRPlayerHotbar>( GetOuter() );
}

AActor* UKRHotbarShortcut::GetOwningActor() const
{
	const UKRPlayerHotbar* const Hotbar = GetOwningHotbar();
	return Hotbar ? Hotbar->GetOwningActor() : nullptr;
}

UWorld* UKRHotbarShortcut::GetWorld() const
{
	const UKRPlayerHotbar* const Hotbar = GetOwningHotbar();
	return Hotbar ? Hotbar->GetWorld() : nullptr;
}

int32 UKRHotbarShortcut::GetFunctionCallspace( UFunction* Function, FFrame* Stack )
{
	// A shortcut is no actor and has no connection of its own, so the owning actor decides where a
	// remote call runs and also sends it.
	return KRSubObjectCalls::GetCallspace( GetOwningActor(), Function, Stack );
}

bool UKRHotbarShortcut::CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack )
{
	return KRSubObjectCalls::Send( GetOwningActor(), this, Function, Parameters, OutParms, Stack );
}

void UKRHotbarShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRHotbarShortcut, mShortcutIndex );
	DOREPLIFETIME( UKRHotbarShortcut, mShortcutJustBound );
}

void UKRHotbarShortcut::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects )
{
	ensureMsgf( false, TEXT( "A hotbar shortcut has no dependencies, and should not be asked for them." ) );
}

void UKRHotbarShortcut::Execute_Implementation( AKRPlayerController* playerController ) {}

bool UKRHotbarShortcut::IsValidShortcut_Implementation( AKRPlayerController* playerController ) const { return false; }

bool UKRHotbarShortcut::IsActive_Implementation( AKRPlayerController* playerController ) const { return false; }

UTexture2D* UKRHotbarShortcut::GetDisplayImage_Implementation() const { return nullptr; }

// Compares the exact class, so a derived class is not the same as its parent. Overrides rely on
// the false for null.
bool UKRHotbarShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const { return other && other->GetClass() == GetClass(); }

FString UKRHotbarShortcut::DescribeShortcut_Implementation() const { return TEXT( "NotImplemented" ); }

void UKRHotbarShortcut::Internal_TryInitializeShortcut()
{
	if( !mIsShortcutInitialized )
	{
		InitializeShortcut();
		mIsShortcutInitialized = true;
	}
}

void UKRHotbarShortcut::Internal_ConditionalDestroyShortcut()
{
	// Teardown runs only after a setup, and a second call does nothing. The cleared flag allows
	// the shortcut to be initialized again later.
	if( mIsShortcutInitialized )
	{
		DestroyShortcut();
		mIsShortcutInitialized = false;
	}
}

void UKRHotbarShortcut::InitializeShortcut_Implementation()
{
	check( GetWorld() );
	TryInitializeWithGameState();
}

void UKRHotbarShortcut::DestroyShortcut_Implementation() { UKRWhenReady::Forget( this ); }

void UKRHotbarShortcut::TryInitializeWithGameState()
{
	// Means that the call has been requested, not that the subsystems are ready.
	mHasInitializedWithGameState = true;
	UKRWhenReady::Call( this, [ this ]( UKRWhenReady::FAllSubsystems ) { OnClientSubsystemsValid(); } );
}

void UKRHotbarShortcut::UpdateActiveShortcut( AKRPlayerController* playerController )
{
	// Catches a shortcut that is updated without having gone through InitializeShortcut.
	if( !mHasInitializedWithGameState )
	{
		TryInitializeWithGameState();
	}
	if( IsActive( playerController ) != mCachedIsActive )
	{
		mCachedIsActive = !mCachedIsActive;
		mOnActiveStatusChanged.Broadcast( this );
	}
	// A listener may arrive after the binding was made. This change in the cached state is what
	// gives the waiting announcement another try.
	if( mOnShortcutBound.IsBound() != mCachedHasBoundListeners )
	{
		mCachedHasBoundListeners = !mCachedHasBoundListeners;
		TryFireShortcutBoundDelegate();
	}
}

AKRCharacterPlayer* UKRHotbarShortcut::GetValidPlayerCharacter( const AKRPlayerController* playerController )
{
	AKRCharacterPlayer* const Character = IsValid( playerController ) ? Cast<AKRCharacterPlayer>( playerController->GetCharacter() ) : nullptr;
	// A dead character is treated like a missing one, so callers need to test only for null.
	return IsValid( Character ) && Character->IsAliveAndWell() ? Character : nullptr;
}

AKRBuildGun* UKRHotbarShortcut::GetBuildGun( const AKRPlayerController* playerController )
{
	const AKRCharacterPlayer* const Character = GetValidPlayerCharacter( playerController );
	return Character ? Character->GetBuildGun() : nullptr;
}

void UKRHotbarShortcut::NotifyShortcutChanged()
{
	if( UKRPlayerHotbar* const Hotbar = GetOwningHotbar() )
	{
		Hotbar->OnShortcutChanged( this );
	}
	TryFireShortcutBoundDelegate();
}

void UKRHotbarShortcut::NotifyValueSet( bool silent )
{
	// The hotbar hears of the new value before it is announced as just bound. A silent call leaves
	// the flag as it is, so an earlier announcement that is still waiting can go out here.
	NotifyShortcutChanged();
	if( !silent )
	{
		SetShortcutJustBound();
	}
}

void UKRHotbarShortcut::SetShortcutJustBound()
{
	mShortcutJustBound = true;
	TryFireShortcutBoundDelegate();
}

void UKRHotbarShortcut::TryFireShortcutBoundDelegate()
{
	// Without listeners the flag stays set and nothing is lost. Once one is bound, the next try
	// broadcasts and clears the flag, so later tries stay quiet until SetShortcutJustBound sets it
	// again.
	if( mShortcutJustBound && mOnShortcutBound.IsBound() )
	{
		mOnShortcutBound.Broadcast( this );
		mShortcutJustBound = false;
		Client_ResetShortcutJustBound();
	}
}

void UKRHotbarShortcut::Client_ResetShortcutJustBound_Implementation() { mShortcutJustBound = false; }
