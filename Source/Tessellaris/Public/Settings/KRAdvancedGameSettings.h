#pragma once

#include "Settings/KROptionInterface.h"
#include "Subsystems/WorldSubsystem.h"
#include "KRAdvancedGameSettings.generated.h"

UINTERFACE( MinimalAPI, BlueprintType, meta=(CannotImplementInterfaceInBlueprint) )
class UKRAdvancedGameSettingsInterface : public UKROptionInterfaceImpl
{
	GENERATED_BODY()
};

/** A settings store for the rules of a session. The rules can be serialized to one string or to a map of strings. */
class TESSELLARIS_API IKRAdvancedGameSettingsInterface : public IKROptionInterfaceImpl
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Advanced Game Settings" )
	virtual bool HasChangesThatShouldEnableCreativeMode() const = 0;

	/** Sets the values of the map as pending changes. Unknown keys are skipped. */
	void ApplySettingsFromMap( const TMap<FString, FString>& settings );
	/** Adds the rules that differ from their defaults to out_settings, but only if one of them requires creative mode. */
	void SerializeSettingsToMap( TMap<FString, FString>& out_settings ) const;

	/** Serializes the same rules as SerializeSettingsToMap to "key=value,key=value", with Base64 values, for use as a URL option. */
	FString SerializeSettingsToString() const;
	/** Applies the rules in the string. Entries that cannot be parsed are logged; the others are still applied. */
	void DeserializeSettingsFromString( const FString& settings );
};

/** The rules of one world. */
UCLASS()
class TESSELLARIS_API UKRAdvancedGameSettings : public UWorldSubsystem, public IKRAdvancedGameSettingsInterface
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& Collection ) override;
	void Deinitialize() override;

	/** Gathers the settings from the content, unless that has already been done. */
	void TryInitAdvancedGameSettings();
	void GetDebugData( TArray<FString>& out_debugData ) const;

	// In the main menu, changes are not applied: they stay pending and are passed to the session that is created there.
	void ApplyChanges() override;
	void RevertUnsavedChanges() override;
	bool HasAnyUnsavedOptionValueChanges() const override;
	bool HasPendingApplyOptionValue( const FString& cvar ) const override;

	bool HasChangesThatShouldEnableCreativeMode() const override;
	IKROptionInterface* GetPrimaryOptionInterface( UWorld* world ) const override;
	bool IsInMainMenu() const override;
	void GetAllUserSettings( TArray<UKRUserSettingApplyType*>& out_userSettings ) const override;
	UKRUserSettingApplyType* FindUserSetting( const FString& key ) const override;

private:
	void OnPreLoadMap( const FString& mapName );

	UPROPERTY( Transient )
	TMap<FString, TObjectPtr<UKRUserSettingApplyType>> mUserSettings;
};
