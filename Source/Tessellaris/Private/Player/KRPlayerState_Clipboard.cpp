/*
 * Copies settings from one factory object and pastes them into others, holding them in
 * mFactoryClipboard under a mapping class. Copy and paste pass the same gates in the same order:
 * the interface, the object's own consent, then the mapping class that serves as the key. After a
 * success, the object and the settings go to the game UI, if this state has one on this machine.
 */
#include "Player/KRPlayerState.h"

#include "Buildables/KRFactoryClipboard.h"
#include "KRLogCategories.h"
#include "UI/KRGameUI.h"
#include "UObject/Package.h"

// ImplementsInterface also recognises a Blueprint class that adds the interface, which a cast to
// the C++ type would miss. The Execute_ calls further down require an object that passes this
// test, so it has to come first.
static bool HasFactoryClipboardInterface( const UObject* object )
{
	return object && object->GetClass()->ImplementsInterface( UKRFactoryClipboardInterface::StaticClass() );
}

static bool CanUseFactoryClipboardNow( UObject* object )
{
	const bool CanUse = IKRFactoryClipboardInterface::Execute_CanUseFactoryClipboard( object );
	UE_CLOG( !CanUse, LogGame, Verbose, TEXT( "%s can't use factory clipboard" ), *object->GetClass()->GetName() );
	return CanUse;
}

static UClass* FindClipboardMappingClass( UObject* object )
{
	// Classes that name the same mapping class share one entry, so settings copied from one can be
	// pasted into the other.
	if( UClass* const MappingClass = IKRFactoryClipboardInterface::Execute_GetClipboardMappingClass( object ) )
	{
		return MappingClass;
	}
	UE_LOG( LogGame, Verbose, TEXT( "No clipboard mapping class provided for object of class %s. Using object class as mapping instead" ),
		*object->GetClass()->GetName() );
	return object->GetClass();
}

void AKRPlayerState::CopyFactoryClipboard( UObject* object )
{
	if( !HasFactoryClipboardInterface( object ) || !CanUseFactoryClipboardNow( object ) )
	{
		return;
	}
	UKRFactoryClipboardSettings* const Settings = IKRFactoryClipboardInterface::Execute_CopySettings( object );
	if( !Settings )
	{
		UE_LOG( LogGame, Verbose, TEXT( "Couldn't copy to factory clipboard from %s" ), *object->GetClass()->GetName() );
		return;
	}
	UClass* const MappingClass = FindClipboardMappingClass( object );
	// Add replaces what is stored under the key. After copies from two objects with the same
	// mapping class, the settings of the second remain.
	mFactoryClipboard.Add( MappingClass, Settings );
	UE_LOG( LogGame, Verbose, TEXT( "Factory Clipboard (%s) copied with mapping %s" ), *Settings->GetClass()->GetName(), *MappingClass->GetName() );
	Native_OnFactoryClipboardCopied( object, Settings );
}

void AKRPlayerState::PasteFactoryClipboard( UObject* object )
{
	if( !HasFactoryClipboardInterface( object ) )
	{
		return;
	}
	UE_LOG( LogGame, Verbose, TEXT( "AKRGameState::PasteFactoryClipboard %s" ), *object->GetClass()->GetName() );
	if( !CanUseFactoryClipboardNow( object ) )
	{
		return;
	}
	UClass* const MappingClass = FindClipboardMappingClass( object );
	const UKRFactoryClipboardSettings* const Stored = mFactoryClipboard.FindRef( MappingClass );
	if( !Stored )
	{
		UE_LOG( LogGame, Verbose, TEXT( "No clipboard entry found for object %s with mapping %s." ), *object->GetClass()->GetName(), *MappingClass->GetName() );
		return;
	}

	// The object may change what it is given, and the entry must paste the same values next time.
	UKRFactoryClipboardSettings* const Settings = DuplicateObject( Stored, GetTransientPackage() );
	// The object may still refuse the settings here. The stored entry then stays for another try,
	// and the UI hears nothing.
	if( !IKRFactoryClipboardInterface::Execute_PasteSettings( object, Settings ) )
	{
		UE_LOG(
			LogGame, Verbose, TEXT( "Factory Clipboard failed to paste (%s) with mapping %s" ), *Settings->GetClass()->GetName(), *MappingClass->GetName() );
		return;
	}
	UE_LOG( LogGame, Verbose, TEXT( "Factory Clipboard (%s) pasted with mapping %s" ), *Settings->GetClass()->GetName(), *MappingClass->GetName() );
	// The UI receives the duplicate that the object was given, not the stored entry.
	Native_OnFactoryClipboardPasted( object, Settings );
}

void AKRPlayerState::Native_OnFactoryClipboardCopied( UObject* object, UKRFactoryClipboardSettings* settings )
{
	if( UKRGameUI* const GameUI = GetGameUI() )
	{
		GameUI->Native_OnFactoryClipboardCopied( object, settings );
	}
}

void AKRPlayerState::Native_OnFactoryClipboardPasted( UObject* object, UKRFactoryClipboardSettings* settings )
{
	if( UKRGameUI* const GameUI = GetGameUI() )
	{
		GameUI->Native_OnFactoryClipboardPasted( object, settings );
	}
}
