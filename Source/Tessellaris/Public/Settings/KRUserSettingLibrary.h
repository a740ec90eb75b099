#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Settings/KROptionInterface.h"
#include "KRUserSettingLibrary.generated.h"

class UKRUserSetting;

/**
 * Reads and writes the value of one setting. Without an option interface, the functions use the store that holds the setting in the world.
 *
 * The getters return the applied value and give the one that a menu shows, both converted to the function's type. If there is no store, they log that
 * and return 0. A value that is set stays pending until the store applies it, unless forceSet is true.
 */
UCLASS()
class TESSELLARIS_API UKRUserSettingLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static bool GetBoolValue( TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, bool& out_displayValue, UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static int32 GetInt32Value( TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, int32& out_displayValue, UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static float GetFloatValue( TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, float& out_displayValue, UObject* worldContext );

	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static void SetBoolValue( TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, bool value, bool forceSet, UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static void SetInt32Value(
		TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, int32 value, bool forceSet, UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Settings", meta = ( WorldContext = "worldContext" ) )
	static void SetFloatValue(
		TScriptInterface<IKROptionInterface> optionInterface, UKRUserSetting* setting, float value, bool forceSet, UObject* worldContext );
};
