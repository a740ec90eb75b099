#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KROptionsLibrary.generated.h"

class IKROptionInterface;
class UKRUserSettingApplyType;

/** Makes stores and menus out of the settings that content holds. */
UCLASS()
class TESSELLARIS_API UKROptionsLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Makes all settings of a store, in the order of the menu. Without a manager class the owner's own decides which are its. */
	static void GatherUserSettings( IKROptionInterface* owner, TMap<FString, TObjectPtr<UKRUserSettingApplyType>>& out_userSettings, UClass* managerClass,
		bool onlyDedicatedServerRelevant );
};
