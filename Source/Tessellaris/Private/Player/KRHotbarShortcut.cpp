#include "Player/KRHotbarShortcut.h"

#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerHotbar.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHotbarShortcut )

UWorld* UKRHotbarShortcut::GetWorld() const
{
	const UKRPlayerHotbar* const Hotbar = HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) ? nullptr : Cast<UKRPlayerHotbar>( GetOuter() );
	return Hotbar ? Hotbar->GetWorld() : nullptr;
}

void UKRHotbarShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRHotbarShortcut, mShortcutIndex );
	DOREPLIFETIME( UKRHotbarShortcut, mShortcutJustBound );
}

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
	if( mIsShortcutInitialized )
	{
		DestroyShortcut();
		mIsShortcutInitialized = false;
	}
}

// TODO(Player): wait for the game state's client subsystems in the first, and stop waiting in the second.
void UKRHotbarShortcut::InitializeShortcut_Implementation() {}
void UKRHotbarShortcut::DestroyShortcut_Implementation() {}

void UKRHotbarShortcut::NotifyShortcutChanged()
{
	if( UKRPlayerHotbar* const Hotbar = Cast<UKRPlayerHotbar>( GetOuter() ) )
	{
		Hotbar->OnShortcutChanged( this );
	}
	TryFireShortcutBoundDelegate();
}

void UKRHotbarShortcut::NotifyValueSet( bool silent )
{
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
	if( mShortcutJustBound && mOnShortcutBound.IsBound() )
	{
		mOnShortcutBound.Broadcast( this );
		mShortcutJustBound = false;
	}
}
