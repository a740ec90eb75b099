#pragma once

#include "GenericPlatform/IVirtualKeyboardEntry.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRVirtualKeyboardLibrary.generated.h"

DECLARE_DYNAMIC_DELEGATE_TwoParams( FKROnVirtualKeyboardClosedDelegate, bool, bCanceled, const FText&, NewText );

UENUM( BlueprintType )
enum class EKRVirtualKeyboardType : uint8
{
	DEFAULT,
	NUMBER,
};

/** The text entry that the on-screen keyboard writes into. It keeps the initial text and reports how the keyboard was closed. */
class TESSELLARIS_API FKRVirtualKeyboardEntry : public IVirtualKeyboardEntry
{
public:
	/** Starts a new entry. An unknown keyboard type keeps the type of the previous entry. */
	void Begin( const FText& InitialText, const FKROnVirtualKeyboardClosedDelegate& ClosedDelegate, EKRVirtualKeyboardType KeyboardType );

	void SetTextFromVirtualKeyboard( const FText& InNewText, ETextEntryType TextEntryType ) override;
	void SetSelectionFromVirtualKeyboard( int InSelStart, int InSelEnd ) override {}
	FText GetText() const override { return mText; }
	bool GetSelection( int& OutSelStart, int& OutSelEnd ) override { return false; }
	FText GetHintText() const override { return FText::GetEmpty(); }
	EKeyboardType GetVirtualKeyboardType() const override { return mKeyboardType; }
	FVirtualKeyboardOptions GetVirtualKeyboardOptions() const override { return FVirtualKeyboardOptions(); }
	bool IsMultilineEntry() const override { return false; }

private:
	FKROnVirtualKeyboardClosedDelegate mClosedDelegate;
	EKeyboardType mKeyboardType = Keyboard_Default;
	FText mText;
};

/** Text entry for players without a keyboard. */
UCLASS()
class TESSELLARIS_API UKRVirtualKeyboardLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Opens the on-screen keyboard. Only the delegate of the latest call is executed when it closes. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void ShowVirtualKeyboard( const FText& InitialText, FKROnVirtualKeyboardClosedDelegate ClosedDelegate, EKRVirtualKeyboardType KeyboardType );
};
