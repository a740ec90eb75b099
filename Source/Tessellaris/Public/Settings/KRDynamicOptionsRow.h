#pragma once

#include "Settings/KROptionInterface.h"
#include "Settings/KROptionTypes.h"
#include "UI/KRUserWidget.h"
#include "KRDynamicOptionsRow.generated.h"

class UKRDynamicOptionsRow;
class UKROptionsValueController;
class UKRUserSetting;

/** The part of the options menu that an option belongs to. */
UENUM( BlueprintType )
enum class EOptionCategory : uint8
{
	OC_Gameplay
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOptionRowHoverChanged, UKRDynamicOptionsRow*, optionRow );

/** A row of the options menu. It shows one option, and owns the value controller that reads and changes the option's value. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRDynamicOptionsRow : public UKRUserWidget
{
	GENERATED_BODY()

public:
	/** Rows do not raise the pre-construct event. */
	void NativePreConstruct() override {}

	/** These two say which option the row shows, create its value controller and raise OnOptionRowInit. */
	void InitOptionRow( const FOptionRowData& optionRowData, TSubclassOf<UKROptionsValueController> valueControllerClass,
		const TScriptInterface<IKROptionInterface>& optionInterface );
	void InitOptionRow( UKRUserSetting* userSetting, const TScriptInterface<IKROptionInterface>& optionInterface );

	/** Returns whether a chosen value has not been applied yet. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	bool IsPendingApply() const;
	/** Returns whether an applied value waits for a restart. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	bool IsPendingRestart() const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	void OnOptionApplied();
	UFUNCTION( BlueprintCallable, Category = "Option" )
	void OnOptionReverted();

	// --- The rows of options that belong to this one ---

	UFUNCTION( BlueprintCallable, Category = "Option" )
	void AddSubOption( UKRDynamicOptionsRow* subOption );
	UFUNCTION( BlueprintPure, Category = "Option" )
	TArray<UKRDynamicOptionsRow*> GetSubOptions() const { return TArray<UKRDynamicOptionsRow*>( mSubOptions ); }
	UFUNCTION( BlueprintCallable, Category = "Option" )
	void SetSubOptionsVisibility( bool isVisible ) { mSubOptionsVisible = isVisible; }
	UFUNCTION( BlueprintPure, Category = "Option" )
	bool GetSubOptionsVisibility() const { return mSubOptionsVisible; }

	/** Returns null for a row that was made from a description. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	UKRUserSetting* GetUserSetting() const { return mUserSetting; }
	/** Returns null if the option has no valid controller class. */
	UFUNCTION( BlueprintPure, Category = "Option" )
	UKROptionsValueController* GetValueControllerWidget() const { return mValueControllerWidget; }
	UFUNCTION( BlueprintPure, Category = "Option" )
	FOptionRowData GetOptionRowData() const;
	UFUNCTION( BlueprintPure, Category = "Option" )
	EOptionCategory GetOptionCategory() const { return EOptionCategory::OC_Gameplay; }

	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void OnOptionRowInit();
	/** Called when the row may show something outdated: the value, or what depends on other options. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void OnOptionValueUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void OnSubOptionsUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void UpdatePendingIconsVisibilty();

	/** Content broadcasts these two. */
	UPROPERTY( BlueprintAssignable, BlueprintCallable, Category = "Option" )
	FOnOptionRowHoverChanged mOnOptionRowHovered;

	UPROPERTY( BlueprintAssignable, BlueprintCallable, Category = "Option" )
	FOnOptionRowHoverChanged mOnOptionRowUnhovered;

protected:
	/** The description that the row was made from; empty for a row that shows a setting. */
	FOptionRowData mOptionRowData;

	UPROPERTY( Transient )
	TObjectPtr<UKRUserSetting> mUserSetting;

	/** The store that the row edits. */
	UPROPERTY( Transient )
	TScriptInterface<IKROptionInterface> mOptionInterface;

	/** For content; the row does not use it. */
	UPROPERTY( Transient, BlueprintReadWrite, Category = "Option" )
	TObjectPtr<UClass> mWidgetOptionClass;

	UPROPERTY( Transient )
	TObjectPtr<UKROptionsValueController> mValueControllerWidget;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRDynamicOptionsRow>> mSubOptions;

	bool mSubOptionsVisible = false;
};
