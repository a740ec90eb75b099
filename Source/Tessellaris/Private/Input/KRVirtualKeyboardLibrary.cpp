/*
 * Opens the platform's virtual keyboard and reports the text through a delegate once the entry
 * ends. One shared entry object serves all calls, so a new call replaces the text and delegate of
 * the one before.
 */
#include "Input/KRVirtualKeyboardLibrary.h"

#include "Framework/Application/SlateApplication.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVirtualKeyboardLibrary )

void FKRVirtualKeyboardEntry::Begin( const FText& InitialText, const FKROnVirtualKeyboardClosedDelegate& ClosedDelegate, EKRVirtualKeyboardType KeyboardType )
{
	mText = InitialText;
	mClosedDelegate = ClosedDelegate;
	if( KeyboardType == EKRVirtualKeyboardType::DEFAULT || KeyboardType == EKRVirtualKeyboardType::NUMBER )
	{
		mKeyboardType = KeyboardType == EKRVirtualKeyboardType::NUMBER ? Keyboard_Number : Keyboard_Default;
	}
}

void FKRVirtualKeyboardEntry::SetTextFromVirtualKeyboard( const FText& InNewText, ETextEntryType TextEntryType )
{
	// Updates while typing are not reported. The delegate's first argument is true if the player
	// cancelled.
	if( TextEntryType != ETextEntryType::TextEntryUpdated )
	{
		mClosedDelegate.ExecuteIfBound( TextEntryType == ETextEntryType::TextEntryCanceled, InNewText );
	}
}

void UKRVirtualKeyboardLibrary::ShowVirtualKeyboard(
	const FText& InitialText, FKROnVirtualKeyboardClosedDelegate ClosedDelegate, EKRVirtualKeyboardType KeyboardType )
{
	static const TSharedRef<FKRVirtualKeyboardEntry> Entry = MakeShared<FKRVirtualKeyboardEntry>();
	// The entry must hold its new text and type before Slate is asked to show the keyboard.
	Entry->Begin( InitialText, ClosedDelegate, KeyboardType );
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().ShowVirtualKeyboard( true, 0, Entry );
	}
}
