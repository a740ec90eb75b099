#pragma once

#include "Settings/KROptionInterface.h"
#include "Subsystems/WorldSubsystem.h"
#include "KRAdvancedGameSettings.generated.h"

UINTERFACE( MinimalAPI, BlueprintType, meta=(CannotImplementInterfaceInBlueprint) )
class UKRAdvancedGameSettingsInterface : public UKROptionInterfaceImpl
{
	GENERATED_BODY()
};

/** A store of the rules that a session is played by. They travel as one text, or as a map of texts. */
class TESSELLARIS_API IKRAdvancedGameSettingsInterface : public IKROptionInterfaceImpl
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Advanced Game Settings" )
	virtual bool HasChangesThatShouldEnableCreativeMode() const = 0;

	/** The values become pending. Unknown keys are skipped. */
	void ApplySettingsFromMap( const TMap<FString, FString>& settings );
	/** Adds the rules that are not at their default, if any of them calls for creative mode. */
	void SerializeSettingsToMap( TMap<FString, FString>& out_settings ) const;

	/** The same rules as "key=value,key=value", each value in Base64; fit for an option of a URL. */
	FString SerializeSettingsToString() const;
	/** Puts these rules in force. What cannot be read is logged, and the rest still counts. */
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

	/** Finds the settings of the content, unless they have been found. */
	void TryInitAdvancedGameSettings();
	void GetDebugData( TArray<FString>& out_debugData ) const;

	// In the main menu rules are only chosen: they leave it with the session that is made there.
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
