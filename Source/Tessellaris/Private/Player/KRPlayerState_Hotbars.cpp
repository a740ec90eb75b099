/*
 * Creates, repairs and replicates the player's hotbars and tracks which one is active. The server
 * owns the hotbars: it makes or repairs them, then subscribes to each so that its shortcuts are
 * registered for replication as they come and go. Clients receive them through OnRep_PlayerHotbars
 * and ask for shortcut changes through a server call.
 */
#include "Player/KRPlayerState.h"

#include "Factory/KRFactorySettings.h"
#include "KRLogCategories.h"
#include "Player/KREmote.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeShortcut.h"

// The minimum of one matters because CreateDefaultHotbars uses the first and the last hotbar
// without a test. A setting of 0 gives one hotbar, which is then both.
static int32 GetNumConfiguredHotbars() { return FMath::Max( UKRFactorySettings::Get()->mNumHotbars, 1 ); }

void AKRPlayerState::CreateDefaultHotbars()
{
	check( HasAuthority() );
	while( mPlayerHotbars.Num() < GetNumConfiguredHotbars() )
	{
		UKRPlayerHotbar* const Hotbar = NewObject<UKRPlayerHotbar>( this );
		// Subscribing comes before the defaults are filled in, so that the shortcuts made for them
		// are reported and registered for replication.
		SubscribeToHotbar( Hotbar );
		mPlayerHotbars.Add( Hotbar );
	}
	for( int32 Index = 0; Index < mDefaultRecipeShortcuts.Num(); ++Index )
	{
		mPlayerHotbars[ 0 ]->SetRecipeShortcutAtIndex( Index, mDefaultRecipeShortcuts[ Index ], true );
	}
	if( mDefaultEmoteShortcut )
	{
		mPlayerHotbars.Last()->SetEmoteAtIndex( 0, mDefaultEmoteShortcut, true );
	}
	mOnHotbarsAvailable.Broadcast();
	ForceNetUpdate();
}

void AKRPlayerState::RepairLoadedHotbars()
{
	// A damaged save may name a hotbar twice, or that of another player. Clients cannot make the shortcuts of a hotbar that they do not have.
	TArray<TObjectPtr<UKRPlayerHotbar>> Loaded;
	Swap( Loaded, mPlayerHotbars );
	for( UKRPlayerHotbar* const Hotbar : Loaded )
	{
		if( Hotbar && Hotbar->GetOuter() == this )
		{
			Hotbar->Internal_RemoveForeignShortcuts();
			// Dropped entries close up. With three hotbars configured, a loaded [A, A, null, B]
			// becomes [A, B], and one new hotbar is appended below; B moves from index 3 to index
			// 1.
			mPlayerHotbars.AddUnique( Hotbar );
		}
	}
	while( mPlayerHotbars.Num() > GetNumConfiguredHotbars() )
	{
		UnsubscribeFromHotbar( mPlayerHotbars.Pop() );
	}
	while( mPlayerHotbars.Num() < GetNumConfiguredHotbars() )
	{
		mPlayerHotbars.Add( NewObject<UKRPlayerHotbar>( this ) );
	}

	for( int32 Index = 0; Index < FMath::Min( mHotbars.Num(), mPlayerHotbars.Num() ); ++Index )
	{
		mPlayerHotbars[ Index ]->Internal_LoadFromLegacyData( mHotbars[ Index ] );
	}
	// The old data has moved into the hotbars. Emptying it keeps a later load from writing it over
	// them again.
	mHotbars.Empty();

	for( UKRPlayerHotbar* const Hotbar : mPlayerHotbars )
	{
		// This has to follow the loading, since SubscribeToHotbar registers the shortcuts that a
		// hotbar holds at that moment.
		SubscribeToHotbar( Hotbar );
	}
}

void AKRPlayerState::SubscribeToHotbar( UKRPlayerHotbar* hotbar )
{
	check( hotbar );
	if( !HasAuthority() )
	{
		return;
	}
	AddReplicatedSubObject( hotbar );
	TArray<UKRHotbarShortcut*> Shortcuts;
	hotbar->GetAllShortcuts( Shortcuts );
	for( UKRHotbarShortcut* const Shortcut : Shortcuts )
	{
		OnShortcutConstructed( Shortcut );
	}
	hotbar->mOnShortcutConstructed.AddUObject( this, &AKRPlayerState::OnShortcutConstructed );
	hotbar->mOnShortcutDestroyed.AddUObject( this, &AKRPlayerState::OnShortcutDestroyed );
}

void AKRPlayerState::UnsubscribeFromHotbar( UKRPlayerHotbar* hotbar )
{
	check( hotbar );
	if( HasAuthority() )
	{
		// The replication list must not keep an object that is about to be collected, so the
		// hotbar and its shortcuts leave it before the hotbar is marked as garbage. The caller
		// must not use the hotbar afterwards.
		RemoveReplicatedSubObject( hotbar );
		TArray<UKRHotbarShortcut*> Shortcuts;
		hotbar->GetAllShortcuts( Shortcuts );
		for( UKRHotbarShortcut* const Shortcut : Shortcuts )
		{
			OnShortcutDestroyed( Shortcut );
		}
		hotbar->mOnShortcutConstructed.RemoveAll( this );
		hotbar->mOnShortcutDestroyed.RemoveAll( this );
	}
	hotbar->MarkAsGarbage();
}

void AKRPlayerState::OnShortcutConstructed( UKRHotbarShortcut* shortcut ) { AddReplicatedSubObject( shortcut ); }

void AKRPlayerState::OnShortcutDestroyed( UKRHotbarShortcut* shortcut ) { RemoveReplicatedSubObject( shortcut ); }

void AKRPlayerState::GetAllHotbars( TArray<UKRPlayerHotbar*>& out_hotbars ) const { out_hotbars.Append( TArray<UKRPlayerHotbar*>( mPlayerHotbars ) ); }

UKRPlayerHotbar* AKRPlayerState::GetHotbarAtIndex( int32 hotbarIndex ) const
{
	return mPlayerHotbars.IsValidIndex( hotbarIndex ) ? mPlayerHotbars[ hotbarIndex ].Get() : nullptr;
}

void AKRPlayerState::SetHotbarIndex( int32 newHotbarIndex )
{
	mCurrentHotbarIndex = newHotbarIndex;
	ForceNetUpdate();
	UpdateActiveHotbarState();
}

void AKRPlayerState::UpdateActiveHotbarState()
{
	UKRPlayerHotbar* const Active = GetActiveHotbar();
	// The hotbar object is compared, not the index. An index that arrives before its hotbar finds
	// null, and the change is announced once OnRep_PlayerHotbars brings the object.
	if( Active != mLastActivePlayerHotbar.Get() )
	{
		mLastActivePlayerHotbar = Active;
		mOnActiveHotbarIndexChanged.Broadcast( Active, mCurrentHotbarIndex );
	}
}

void AKRPlayerState::OnRep_PlayerHotbars()
{
	if( !mPlayerHotbars.Contains( nullptr ) )
	{
		mOnHotbarsAvailable.Broadcast();
	}
	UpdateActiveHotbarState();
}

void AKRPlayerState::Server_UpdateRecipeShortcut_Implementation( UKRPlayerHotbar* hotbar, int32 shortcutIndex, TSubclassOf<UKRRecipe> newRecipe )
{
	// A client knows the hotbars of all players, and could name any of them.
	if( !hotbar || FindHotbarIndex( hotbar ) == INDEX_NONE )
	{
		return;
	}
	// A slot that is empty or holds another kind of shortcut, such as an emote, fails the cast and
	// stays as it is.
	if( UKRRecipeShortcut* const Shortcut = Cast<UKRRecipeShortcut>( hotbar->GetShortcutAtIndex( shortcutIndex ) ) )
	{
		Shortcut->SetRecipe( newRecipe, false );
	}
}

void AKRPlayerState::DumpHotbars() const
{
	UE_LOG( LogGame, Display, TEXT( "Hotbar Dump for PlayerState '%s':" ), *GetFullName() );
	UE_LOG( LogGame, Display, TEXT( "Normal Hotbars: " ) );
	for( int32 Index = 0; Index < mPlayerHotbars.Num(); ++Index )
	{
		UE_CLOG( mPlayerHotbars[ Index ] != nullptr, LogGame, Display, TEXT( "Hotbar %d: %s" ), Index, *mPlayerHotbars[ Index ]->DescribeShortcuts() );
	}
}
