#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Settings/KROptionInterface.h"
#include "KROptionsLibrary.generated.h"

class UKRDynamicOptionsRow;
class UKRUserSetting;
class UKRUserSettingApplyType;
class UUserWidget;
enum class ESettingVisiblityDisqualifier : uint8;
struct FUserSettingCategoryMapping;

/** Builds settings stores and menus from the setting assets of the content. */
UCLASS()
class TESSELLARIS_API UKROptionsLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Creates all settings that belong to managerClass, in menu order. If managerClass is null, the owner's class is used. */
	static void GatherUserSettings( IKROptionInterface* owner, TMap<FString, TObjectPtr<UKRUserSettingApplyType>>& out_userSettings, UClass* managerClass,
		bool onlyDedicatedServerRelevant );

	/**
	 * Creates a row for each setting that is visible, and returns the rows by category and sub-category, in the order of the settings. The row of a
	 * sub-option is also added to its parent's row. From then on, each setting refreshes its new row.
	 */
	static TArray<FUserSettingCategoryMapping> GetCategorizedUserSettingsWidgets( ESettingVisiblityDisqualifier disqualifiers, UUserWidget* owningWidget,
		const TScriptInterface<IKROptionInterface>& optionInterface, const TMap<FString, UKRUserSettingApplyType*>& userSettings );
	/** Does the same for the settings that are visible in the world. */
	static TArray<FUserSettingCategoryMapping> GetCategorizedUserSettingsWidgets( UObject* worldContext, UUserWidget* owningWidget,
		const TScriptInterface<IKROptionInterface>& optionInterface, const TMap<FString, UKRUserSettingApplyType*>& userSettings );

	/** Creates the row of a setting. Logs and returns null without an owning widget or a valid row class. */
	static UKRDynamicOptionsRow* SetupUserSetting(
		UUserWidget* owningWidget, UKRUserSetting* userSetting, const TScriptInterface<IKROptionInterface>& optionInterface );
};
