/*
 * Keeps a fixed row of shortcut slots, where null means empty, and makes, replaces, copies and
 * destroys the shortcut objects in them. Binding goes through one template that creates or reuses
 * a shortcut, toggles or sets its value and then clears duplicates from other slots. Changes pass
 * through one pair of initialize and destroy methods, which keep the slot array and its events in
 * step. The array replicates to the owning player, where the notify compares it with a remembered
 * copy to find the slots that changed. Remote calls travel through the owning actor.
 */
#include "Player/KRPlayerHotbar.h"

#include "Blueprints/KRBlueprintShortcut.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactorySettings.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Net/UnrealNetwork.h"
#include "Player/KREmote.h"
#include "Player/KREmoteShortcut.h"
#include "Player/KRFactoryCustomizationShortcut.h"
#include "Progression/KRRecipeShortcut.h"
#include "Replication/KRSubObjectCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerHotbar )

void UKRPlayerHotbar::PostInitProperties()
{
	Super::PostInitProperties();
	// Class defaults and archetypes are templates and keep the slots they have; only real hotbars
	// get the configured number.
	if( !HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		ResizeToConfiguredSlots();
	}
}

void UKRPlayerHotbar::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// The saved array may have a different length from the current setting, so it is fitted before
	// its shortcuts are initialized.
	ResizeToConfiguredSlots();
	for( UKRHotbarShortcut* const Shortcut : mShortcuts )
	{
		if( Shortcut && Shortcut->GetWorld() ) // A damaged save may have made it, or this hotbar, in an object that has none.
		{
			Shortcut->Internal_TryInitializeShortcut();
		}
	}
}

// Reaching this is treated as a programming error.
void UKRPlayerHotbar::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { check( false ); }

void UKRPlayerHotbar::ResizeToConfiguredSlots()
{
	const UKRFactorySettings* const Settings = UKRFactorySettings::Get();
	const int32 NumSlots = UKRBlueprintFunctionLibrary::ShouldShowControllerUI() ? Settings->mNumSlotsPerHotbarOnConsoles : Settings->mNumSlotsPerHotbar;
	// Growing adds empty slots. Shrinking drops the entries at the end without the destroy events,
	// and a negative setting counts as zero.
	mShortcuts.SetNum( FMath::Max( NumSlots, 0 ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Network

AActor* UKRPlayerHotbar::GetOwningActor() const { return HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) ? nullptr : Cast<AActor>( GetOuter() ); }

UWorld* UKRPlayerHotbar::GetWorld() const
{
	const AActor* const Owner = GetOwningActor();
	return Owner ? Owner->GetWorld() : nullptr;
}

// A plain object has no network connection of its own, so this and CallRemoteFunction route its
// remote calls through the actor that owns it. Client_NotifyShortcutUnbound depends on both.
int32 UKRPlayerHotbar::GetFunctionCallspace( UFunction* Function, FFrame* Stack )
{
	return KRSubObjectCalls::GetCallspace( GetOwningActor(), Function, Stack );
}

bool UKRPlayerHotbar::CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack )
{
	return KRSubObjectCalls::Send( GetOwningActor(), this, Function, Parameters, OutParms, Stack );
}

void UKRPlayerHotbar::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Notifies even when the received value equals the local one; OnRep_Shortcuts does its own
	// comparison and skips unchanged slots.
	DOREPLIFETIME_CONDITION_NOTIFY( UKRPlayerHotbar, mShortcuts, COND_OwnerOnly, REPNOTIFY_Always );
}

void UKRPlayerHotbar::OnRep_Shortcuts()
{
	mPreviousShortcuts.SetNum( mShortcuts.Num() );
	for( int32 Index = 0; Index < mShortcuts.Num(); ++Index )
	{
		UKRHotbarShortcut* const Shortcut = mShortcuts[ Index ];
		TWeakObjectPtr<UKRHotbarShortcut>& Previous = mPreviousShortcuts[ Index ];
		// A weak pointer to a destroyed shortcut reads as null, which would equal a slot that is
		// now empty. The stale check catches that case, so the emptied slot is still announced.
		if( Shortcut == Previous.Get() && !Previous.IsStale() )
		{
			continue;
		}
		// The network may have marked the old shortcut for destruction already.
		if( UKRHotbarShortcut* const Old = Previous.Get( true ) )
		{
			Old->Internal_ConditionalDestroyShortcut();
		}
		Previous = Shortcut;
		if( Shortcut )
		{
			Shortcut->Internal_TryInitializeShortcut();
		}
		mOnHotbarSlotUpdated.Broadcast( this, Index );
	}
}

void UKRPlayerHotbar::Client_NotifyShortcutUnbound_Implementation( int32 shortcutIndex ) { mOnHotbarSlotUnbound.Broadcast( shortcutIndex ); }

// ---------------------------------------------------------------------------------------------------------------------
// Queries

void UKRPlayerHotbar::GetAllShortcuts( TArray<UKRHotbarShortcut*>& out_shortcuts ) const
{
	// Appends to the caller's array without emptying it, and leaves out empty slots, so positions
	// do not match slot numbers.
	for( UKRHotbarShortcut* const Shortcut : mShortcuts )
	{
		if( Shortcut )
		{
			out_shortcuts.Add( Shortcut );
		}
	}
}

FString UKRPlayerHotbar::DescribeShortcuts() const
{
	TArray<FString> Slots;
	for( int32 Index = 0; Index < mShortcuts.Num(); ++Index )
	{
		const FString Description = mShortcuts[ Index ] ? mShortcuts[ Index ]->DescribeShortcut() : FString( TEXT( "Empty" ) );
		Slots.Add( FString::Printf( TEXT( "(%d) %s" ), Index, *Description ) );
	}
	return FString::Join( Slots, TEXT( ", " ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Binding

template<class ShortcutType, class ValueType, class GetterType, class SetterType>
void UKRPlayerHotbar::BindValue(
	int32 index, TSubclassOf<ShortcutType> shortcutClass, const ValueType& value, bool silent, GetterType getter, SetterType setter )
{
	ShortcutType* const Shortcut = Cast<ShortcutType>( K2_CreateShortcutAtIndex( index, shortcutClass.Get(), silent ) );
	if( !Shortcut )
	{
		return;
	}
	// Binding a value the slot already holds removes it, so repeating a choice works as a toggle.
	// The same happens if the value equals the one a fresh shortcut starts with.
	if( ( Shortcut->*getter )() == value )
	{
		Internal_DestroyShortcutAtIndex( index, silent );
		return;
	}
	( Shortcut->*setter )( value, silent );
	CollapseDuplicateShortcuts( index );
}

void UKRPlayerHotbar::SetRecipeShortcutAtIndex( int32 index, TSubclassOf<UKRRecipe> recipe, bool silent )
{
	BindValue( index, UKRFactorySettings::Get()->mRecipeShortcutClass, recipe, silent, &UKRRecipeShortcut::GetRecipe, &UKRRecipeShortcut::SetRecipe );
}

void UKRPlayerHotbar::SetFactoryCustomizationShortcutAtIndex( int32 index, TSubclassOf<UKRCustomizationRecipe> customization, bool silent )
{
	BindValue( index, UKRFactorySettings::Get()->mCustomizationShortcutClass, customization, silent, &UKRFactoryCustomizationShortcut::GetCustomizationRecipe,
		&UKRFactoryCustomizationShortcut::SetCustomizationRecipe );
}

void UKRPlayerHotbar::SetEmoteAtIndex( int32 index, TSubclassOf<UKREmote> emote, bool silent )
{
	BindValue( index, UKRFactorySettings::Get()->mEmoteShortcutClass, emote, silent, &UKREmoteShortcut::GetEmote, &UKREmoteShortcut::SetEmote );
}

void UKRPlayerHotbar::SetBlueprintAtIndex( int32 index, const FString& blueprintName, bool silent )
{
	BindValue( index, UKRFactorySettings::Get()->mBlueprintShortcutClass, blueprintName, silent, &UKRBlueprintShortcut::GetBlueprintName,
		&UKRBlueprintShortcut::SetBlueprintName );
}

void UKRPlayerHotbar::RemoveShortcutAtIndex( int32 index, bool silent )
{
	// The destroy method indexes the array directly, so the range has to be checked first.
	if( mShortcuts.IsValidIndex( index ) )
	{
		Internal_DestroyShortcutAtIndex( index, silent );
	}
}

UKRHotbarShortcut* UKRPlayerHotbar::K2_CreateShortcutAtIndex( int32 index, TSubclassOf<UKRHotbarShortcut> inClass, bool silent )
{
	if( !inClass || !mShortcuts.IsValidIndex( index ) )
	{
		return nullptr;
	}
	// A shortcut of the wanted class or a subclass is reused with its current value, which is what
	// lets BindValue recognize a repeated choice.
	if( mShortcuts[ index ] && mShortcuts[ index ]->IsA( inClass ) )
	{
		return mShortcuts[ index ];
	}
	// Silent because the slot is being refilled, so the client gets no unbound notice.
	Internal_DestroyShortcutAtIndex( index, true );
	UKRHotbarShortcut* const Shortcut = NewObject<UKRHotbarShortcut>( this, inClass );
	Internal_InitializeShortcutAtIndex( index, Shortcut, silent );
	return Shortcut;
}

// Fills the slot before announcing the shortcut, so listeners already find it at its index. The
// caller must pass a valid index and an emptied slot.
void UKRPlayerHotbar::Internal_InitializeShortcutAtIndex( int32 index, UKRHotbarShortcut* shortcut, bool silent )
{
	check( shortcut );
	shortcut->mShortcutIndex = index;
	mShortcuts[ index ] = shortcut;
	mOnShortcutConstructed.Broadcast( shortcut );
	shortcut->Internal_TryInitializeShortcut();
	mOnHotbarSlotUpdated.Broadcast( this, index );
	if( !silent )
	{
		shortcut->SetShortcutJustBound();
	}
}

void UKRPlayerHotbar::Internal_DestroyShortcutAtIndex( int32 index, bool silent )
{
	UKRHotbarShortcut* const Shortcut = mShortcuts[ index ];
	if( !Shortcut )
	{
		return;
	}
	// Cleared before the events, so listeners that look at the slot see it empty, while the
	// shortcut they receive is not yet marked as garbage. An empty slot returns above and raises
	// no events.
	mShortcuts[ index ] = nullptr;
	mOnShortcutDestroyed.Broadcast( Shortcut );
	Shortcut->Internal_ConditionalDestroyShortcut();
	Shortcut->MarkAsGarbage();
	mOnHotbarSlotUpdated.Broadcast( this, index );
	if( !silent )
	{
		Client_NotifyShortcutUnbound( index );
	}
}

// Keeps the shortcut at the given index and empties other slots that hold the same thing. If slot
// 7 holds a recipe that is then bound to slot 2, slot 7 is cleared. An empty or invalid index
// changes nothing.
void UKRPlayerHotbar::CollapseDuplicateShortcuts( int32 index )
{
	UKRHotbarShortcut* const Kept = GetShortcutAtIndex( index );
	for( int32 Other = 0; Kept && Other < mShortcuts.Num(); ++Other )
	{
		if( Other != index && mShortcuts[ Other ] && mShortcuts[ Other ]->IsSame( Kept ) )
		{
			Internal_DestroyShortcutAtIndex( Other, true );
		}
	}
}

void UKRPlayerHotbar::UpdateActiveHotbar( AKRPlayerController* playerController )
{
	for( UKRHotbarShortcut* const Shortcut : mShortcuts )
	{
		if( IsValid( Shortcut ) )
		{
			Shortcut->UpdateActiveShortcut( playerController );
		}
	}
}

void UKRPlayerHotbar::OnShortcutChanged( UKRHotbarShortcut* shortcut )
{
	// Shortcuts that are not in this hotbar are ignored.
	const int32 Index = shortcut ? mShortcuts.IndexOfByKey( shortcut ) : INDEX_NONE;
	if( Index != INDEX_NONE )
	{
		mOnHotbarSlotUpdated.Broadcast( this, Index );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Copying

void UKRPlayerHotbar::ReplaceWithCopy( int32 index, UKRHotbarShortcut* source )
{
	Internal_DestroyShortcutAtIndex( index, true );
	if( source )
	{
		// Uses the source as template, so its values carry over, while this hotbar becomes the
		// outer. The just-bound flag and the listeners belong to the source and are reset before
		// the copy is announced.
		UKRHotbarShortcut* const Copy = NewObject<UKRHotbarShortcut>( this, source->GetClass(), NAME_None, RF_NoFlags, source );
		Copy->mShortcutJustBound = false;
		Copy->mOnShortcutBound.Clear();
		Internal_InitializeShortcutAtIndex( index, Copy, true );
	}
}

void UKRPlayerHotbar::CopyFromHotbar( UKRPlayerHotbar* otherHotbar, int32 filterIndex )
{
	// Copying onto itself would destroy each shortcut before it could serve as the source.
	if( !otherHotbar || otherHotbar == this )
	{
		return;
	}
	// Covers only slots both hotbars have: copying 8 slots into 10 leaves the last two as they
	// were. Empty source slots do empty their counterparts.
	for( int32 Index = 0; Index < FMath::Min( mShortcuts.Num(), otherHotbar->mShortcuts.Num() ); ++Index )
	{
		if( filterIndex == INDEX_NONE || filterIndex == Index )
		{
			ReplaceWithCopy( Index, otherHotbar->mShortcuts[ Index ] );
		}
	}
}

void UKRPlayerHotbar::Internal_RemoveForeignShortcuts()
{
	for( int32 Index = 0; Index < mShortcuts.Num(); ++Index )
	{
		const UKRHotbarShortcut* const Shortcut = mShortcuts[ Index ];
		// The second test finds repeated pointers: if slots 1 and 4 share one shortcut, the search
		// at 4 returns 1, so slot 4 is cleared. The object itself is not destroyed, since another
		// holder or the earlier slot may still use it.
		if( Shortcut && ( Shortcut->GetOuter() != this || mShortcuts.IndexOfByKey( Shortcut ) < Index ) )
		{
			mShortcuts[ Index ] = nullptr;
		}
	}
}

void UKRPlayerHotbar::Internal_LoadFromLegacyData( const FHotbar& legacyHotbar )
{
	for( int32 Index = 0; Index < FMath::Min( mShortcuts.Num(), legacyHotbar.HotbarShortcuts.Num() ); ++Index )
	{
		ReplaceWithCopy( Index, legacyHotbar.HotbarShortcuts[ Index ] );
	}
}
