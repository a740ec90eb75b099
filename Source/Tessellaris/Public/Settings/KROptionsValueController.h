#pragma once

#include "Blueprint/UserWidget.h"
#include "Settings/KROptionInterface.h"
#include "Settings/KROptionTypes.h"
#include "KROptionsValueController.generated.h"

class UKRDynamicOptionsRow;
class UKRUserSetting;
class UKRUserSetting_IntSelector;
struct FKRKeyHint;

/** The control in a row of the options menu that shows and changes the option's value. A changed value stays pending until the store applies it. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKROptionsValueController : public UUserWidget
{
	GENERATED_BODY()

public:
	/** These two say which option the controller edits, and raise OnInitValueController. */
	void InitValueController(
		const FOptionRowData& optionRowData, UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface );
	void InitValueController( UKRUserSetting* userSetting, UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface );

	UFUNCTION( BlueprintPure, Category = "Option" )
	FOptionRowData GetOptionRowData() const;
	UFUNCTION( BlueprintPure, Category = "Option" )
	TScriptInterface<IKROptionInterface> GetOptionInterface() const { return mOptionInterface; }
	/** Returns the key by which the store knows the option. */
	FString GetSettingIndentifier() const;
	EOptionType GetOptionType() const;
	/** Returns false if there is something about the setting or its value that forbids a change. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	bool IsOptionEditable() const;
	UFUNCTION( BlueprintPure, Category = "Option" )
	bool GetBoolOptionValue() const;

	// --- Selections: options with a list of named values ---

	/** Returns the name of the chosen value; empty if the list does not contain it. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	FText GetCurrentSelectionText() const;
	/** Chooses the value after or before the one with the given name. Returns false, and changes nothing, if there is none to choose. */
	UFUNCTION( BlueprintCallable, Category = "Option" )
	bool ChangeSelection( FText currentKey, bool incrementSelection );
	TArray<FIntegerSelection> GetIntegerSelectionValues() const;
	/** Returns whether the player may choose the list's entry. If the last one is blocked, that is the entry whose index equals the last value. */
	bool CanSelectIndex( int32 index ) const;
	bool GetBlockLastIndexFromManualSelection() const;

	// --- Events ---

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	bool IsPendingApply();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	bool IsPendingRestart();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	void OnOptionReverted();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	bool ShouldBeClickable();
	/** These two fill in the hints for the keys that activate the control and reset its value. They return false if there is no such key. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	bool HandleActivateDetails( UPARAM( ref ) FKRKeyHint& keyHint );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Option" )
	bool HandleResetValueDetails( UPARAM( ref ) FKRKeyHint& keyHint );

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnInitValueController();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionValueUpdated();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionAnalogValueUpdated( float value );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionApplied();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionClicked();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionDecreased();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionIncreased();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnOptionValueReset();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnRowFocused();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnRowUnfocused();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnRowHovered();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Option" )
	void OnRowUnhovered();

protected:
	void NativeConstruct() override;

	/** The description of an option without a setting. */
	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	FOptionRowData mOptionRowData;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Option" )
	TObjectPtr<UKRUserSetting> mUserSetting;

	/** Whether a row has initialised the controller. */
	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	bool mIsDynamicOption = false;

	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	TObjectPtr<UKRDynamicOptionsRow> mParentOptionRow;

	/** The store that holds the value. */
	UPROPERTY( Transient )
	TScriptInterface<IKROptionInterface> mOptionInterface;

private:
	void FinishInit( UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface );
	/** Returns the setting's integer selector, or null. */
	const UKRUserSetting_IntSelector* GetIntSelector() const;
};
