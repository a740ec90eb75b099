#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KROptionsLibrary.generated.h"

class IKROptionInterface;
class UKRUserSettingApplyType;

/** Builds settings stores and menus from the setting assets of the content. */
UCLASS()
class TESSELLARIS_API UKROptionsLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Creates all settings that belong to managerClass, in menu order. If managerClass is null, the owner's class is used. */
	static void GatherUserSettings( IKROptionInterface* owner, TMap<FString, TObjectPtr<UKRUserSettingApplyType>>& out_userSettings, UClass* managerClass,
		bool onlyDedicatedServerRelevant );
};
