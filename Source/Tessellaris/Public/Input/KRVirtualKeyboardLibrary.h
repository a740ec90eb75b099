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

/** What the on-screen keyboard writes into: it keeps the text that it began with, and passes on how the keyboard was closed. */
class TESSELLARIS_API FKRVirtualKeyboardEntry : public IVirtualKeyboardEntry
{
public:
	/** An unknown type leaves the keyboard as it was the last time. */
	void Begin( const FText& InitialText, const FKROnVirtualKeyboardClosedDelegate& ClosedDelegate, EKRVirtualKeyboardType KeyboardType );

	void SetTextFromVirtualKeyboard( const FText& InNewText, ETextEntryType TextEntryType ) override;
	void SetSelectionFromVirtualKeyboard( int InSelStart, int InSelEnd ) override {}
	FText GetText() const override { return mText; }
	FText GetHintText() const override { return FText::GetEmpty(); }
	EKeyboardType GetVirtualKeyboardType() const override { return mKeyboardType == EKRVirtualKeyboardType::NUMBER ? Keyboard_Number : Keyboard_Default; }
	FVirtualKeyboardOptions GetVirtualKeyboardOptions() const override { return FVirtualKeyboardOptions(); }
	bool IsMultilineEntry() const override { return false; }

private:
	FKROnVirtualKeyboardClosedDelegate mClosedDelegate;
	EKRVirtualKeyboardType mKeyboardType = EKRVirtualKeyboardType::DEFAULT;
	FText mText;
};

/** Text entry for players without a keyboard. */
UCLASS()
class TESSELLARIS_API UKRVirtualKeyboardLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Only the latest caller is told when the keyboard closes. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void ShowVirtualKeyboard( const FText& InitialText, FKROnVirtualKeyboardClosedDelegate ClosedDelegate, EKRVirtualKeyboardType KeyboardType );
};
