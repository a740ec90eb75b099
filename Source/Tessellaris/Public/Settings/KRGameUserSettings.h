#pragma once

#include "GameFramework/GameUserSettings.h"
#include "InputCoreTypes.h"
#include "Misc/Optional.h"
#include "Settings/KROptionInterface.h"
#include "KRGameUserSettings.generated.h"

class FAutoConsoleVariableSink;
class IConsoleVariable;
enum class EModuleChangeReason;

UENUM( BlueprintType )
enum class EOnlineIntegrationMode : uint8
{
	Undefined,
	PlatformOnly,
	CrossPlay
};

UENUM( BlueprintType )
enum class EGraphicsAPI : uint8
{
	EGR_DX11,
	EGR_DX12,
	EGR_Vulkan
};

/** What the settings are busy with. */
UENUM()
enum class EGameUserSettingsState : uint8
{
	EGUSS_Default,
	EGUSS_Init,
	EGUSS_Applying,
	EGUSS_Reset
};

/** The keys that a player has given an action. */
USTRUCT( BlueprintType )
struct FKRCustomInputActionMapping
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	FName ActionName;

	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	FKey PrimaryKey;

	/** Held together with it. */
	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	TArray<FKey> ModifierKeys;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnArachnophobiaModeChanged, bool, isArachnophobiaMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOnlineIntegrationModeChanged, EOnlineIntegrationMode, newMode );

/**
 * What the player, or the server's operator, has chosen on this machine. The engine makes the one object of it.
 *
 * Only what was chosen is saved, at each apply, before each map, at the end, and when the console has changed a value.
 */
UCLASS()
class TESSELLARIS_API UKRGameUserSettings : public UGameUserSettings, public IKROptionInterfaceImpl
{
	GENERATED_BODY()

public:
	/** Null when the engine has none of this class. */
	static UKRGameUserSettings* GetKRGameUserSettings();
	/** The same as an interface; empty when there is none. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	static TScriptInterface<IKROptionInterface> GetOptionInterface();
	/** The first world that is played in. */
	static UWorld* GetGameWorld();

	// --- Start ---

	void LoadSettings( bool bForceReload = false ) override;
	void TryInitUserSettings() { InitUserSettings(); }
	/** Once for each object. */
	void InitUserSettings();
	/** False while the module is not there, which is logged once. */
	bool AwaitModuleLoadIfNeeded( FName moduleName );
	/** Menus call these two before they show the video options: there is nothing to detect. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void TryAutoDetectSettings() {}
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void TestSavedValues() {}

	/** The settings are there, with their values. Who needs them earlier waits for it. */
	TMulticastDelegate<void()> mOnUserSettingsInitialized;

	// --- Save and apply ---

	void SaveSettings() override;
	void ApplySettings( bool bCheckForCommandLineOverrides ) override;
	void ApplyResolutionSettings( bool bCheckForCommandLineOverrides ) override;
	void ConfirmVideoMode() override;
	float GetEffectiveFrameRateLimit() override;

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void OnExitToMainMenu();
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void OnExitToDesktop();

	// --- Options ---

	void GetAllUserSettings( TArray<UKRUserSettingApplyType*>& out_userSettings ) const override;
	UKRUserSettingApplyType* FindUserSetting( const FString& key ) const override;
	void SetOptionValue( const FString& key, const FVariant& value ) override;
	void ApplyChanges() override { ApplySettings( true ); }
	void ResetAllSettingsToDefault() override;
	void ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory ) override;
	bool IsGlobalManager() const override { return true; }
	/** True also for a client: only the host knows the game mode. */
	bool IsInMainMenu() const override;
	IKROptionInterface* GetPrimaryOptionInterface( UWorld* world ) const override;

	// --- Console variables ---

	/** Takes over what the console has changed. */
	void UpdateCvars();
	void CheckForCvarOverrides();
	static void SetCvarValue( const FString& cvar, int32 value );
	static void SetCvarValue( const FString& cvar, float value );
	/** False for a blank name. */
	static bool ValidateCVar( FString cvar );

	// --- What single settings do ---

	void SetupBindings();
	UFUNCTION()
	void OnArachnophobiaModeUpdated( FString updatedCvar );
	UFUNCTION()
	void OnNetworkQualityUpdated( FString updatedCvar );
	/** Writes the chosen network quality into the configuration of players, net drivers and the bandwidth. */
	void RefreshNetworkQualityValues();

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetPreferredOnlineIntegrationMode( EOnlineIntegrationMode mode );
	void OnOnlineIntegrationModeUpdated();

	UFUNCTION( BlueprintPure, Category = "Settings" )
	bool ShouldShowFirstLaunchPopUpScreen() const;
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void MarkFirstLaunchPopUpScreenAccepted();

	// --- Languages, by the names of their cultures ---

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetPrimaryLanguage( const FString& language );
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetSecondaryLanguage( const FString& language ) { mSecondaryLanguage = language; }
	UFUNCTION( BlueprintPure, Category = "Settings" )
	FString GetSecondaryLanguage() const { return mSecondaryLanguage; }
	/** From one to the other, until the program ends. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void QuickSwitchLanguage();
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void ResetLanguageToPrimary();
	UFUNCTION( BlueprintPure, Category = "Settings" )
	TMap<FString, FText> GetLanguageData() const { return mLanguageData; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetLanguageData( const TMap<FString, FText>& languageData ) { mLanguageData = languageData; }

	// --- Video ---

	/** The graphics interface that the configuration asks for. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	EGraphicsAPI GetCurrentConfigGraphicsAPI() const;

	/** The video mode to return to when a new one is not confirmed. */
	virtual bool IsStableVideoModeDirty() const;
	virtual void ResetVideoModeToLatestStable();
	virtual void ConfirmStableVideoMode();
	void SanitizeResolution();

	/** The preset's values become pending changes. */
	void OnVideoQualityUpdated( FString updatedCvar, FVariant value );
	/** Tells the preset's row that other settings may have left it. */
	void UpdateVideoQualityCvars( const FString& updatedCvar );
	/** A preset never switches an upscaler on. */
	FString ValidateScalabilityValue( const FString& cvar, const FString& value ) const;
	/** -1 when the chosen quality does not name the variable. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	int32 GetDefaultPostProcessQualitySetting( FString settingName ) const;
	/** Sets the console variables of a scalability group. */
	static void SetGroupQualityLevel( const TCHAR* groupName, int32 level, int32 numLevels );

	UFUNCTION()
	void OnMotionBlurEnabledUpdated( FString updatedCvar );
	UFUNCTION()
	void OnFoliageQualityUpdated( FString updatedCvar );
	UFUNCTION()
	void OnPoolLightQualityUpdated( FString updatedCvar );
	UFUNCTION()
	void OnCloudQualityUpdated( FString updatedCvar );
	void OnFoliageLoadDistanceUpdated( FString updatedCvar, FVariant value );
	void OnFOVScalingUpdated( FString updatedCvar, FVariant value ) { UpdatePaniniFOVScaling(); }
	void OnScreenPercentageUpdated( FString updatedCvar, FVariant value );
	/** Forced, the preset that suits the method is in force at once; else it is a pending change. */
	void OnAntiAliasingMethodUpdated( FString updatedCvar, FVariant value, bool force );
	void OnUpscalingPresetUpdated( FString updatedCvar, FVariant value );

	// --- Audio: settings whose key begins with "RTPC." are parameters of the audio engine ---

	void SetupAudioSettingBindings();
	void SetupAudioOption( const FString& key );
	UFUNCTION()
	void UpdateAudioOption( FString updatedCvar );

	// --- What the settings change in a world that begins play ---

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void ApplyHologramColoursToCollectionParameterInstance( UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void UpdateFoliageLoadingDistance( UObject* worldContext );
	/** In every game world. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void UpdatePaniniFOVScaling();
	void UpdateFOVScalingForWorld( UWorld* world );

	UPROPERTY( BlueprintAssignable )
	FOnArachnophobiaModeChanged OnArachnophobiaModeChangedDelegate;

	UPROPERTY( BlueprintAssignable )
	FOnOnlineIntegrationModeChanged OnOnlineIntegrationModeChangedDelegate;

protected:
	/** Brings saved values of older builds up to date. */
	void PreSetup();
	void InitSavedValues();
	/** Gives the settings that nobody has chosen the values of the video quality. */
	void InitVideoQualityValues();
	void InitUpscalingPresetValue();
	/** Upscalers and generated frames need no start here. */
	void InitUpScalingMethod() {}
	void InitFrameGeneration() {}

private:
	/** What a section says of a console variable, in the type that the setting of the same name has. Empty for texts. */
	static FVariant ReadScalabilityValue( const IConsoleVariable& cvar, const FString& text, const UKRUserSettingApplyType& setting );

	static void CVarSinkHandler();
	static FAutoConsoleVariableSink mCVarSink;

	void OnPreMapLoad( const FString& mapName ) { OnExitToMainMenu(); }
	void OnModuleChanged( FName moduleName, EModuleChangeReason reason ) {}
	/** The value in force; without such a setting, or with one of another type, the default. */
	template<typename T> T GetValue( const TCHAR* key, T defaultValue = T() ) const;

	/** The keys of the network quality, each with the number of the place that it is written to. */
	static const TMap<FString, int32> NETWORK_QUALITY_CONFIG_MAPPINGS;

	UPROPERTY( Transient )
	TMap<FString, TObjectPtr<UKRUserSettingApplyType>> mUserSettings;

	UPROPERTY( config )
	TArray<FKRCustomInputActionMapping> mPlayerMappedKeys;

	UPROPERTY()
	FOptionUpdated OptionUpdatedDelegate;

	/** Saved whole numbers and truth values. */
	UPROPERTY( config )
	TMap<FString, int32> mIntValues;

	UPROPERTY( config )
	TMap<FString, float> mFloatValues;

	TArray<FString> mAudioOptionKeys;

	int32 mLatestStableFullscreenMode = 0;
	uint32 mLatestStableResolutionSizeX = 0;
	uint32 mLatestStableResolutionSizeY = 0;

	UPROPERTY()
	TMap<FString, FText> mLanguageData;

	UPROPERTY( config )
	FString mSecondaryLanguage;

	UPROPERTY( config )
	FString mPrimaryLanguage;

	UPROPERTY( config )
	uint32 CurrentKRGameUserSettingsVersion = 0;

	UPROPERTY( config )
	FVector mBuildHologramColour = FVector::ZeroVector;

	UPROPERTY( config )
	FVector mDismantleHologramColour = FVector::ZeroVector;

	UPROPERTY( config )
	FVector mInvalidPlacementHologramColour = FVector::ZeroVector;

	UPROPERTY( config )
	FVector mSoftClearanceHologramColour = FVector::ZeroVector;

	UPROPERTY( config )
	bool mDismissedFirstLaunchPopupScreen = false;

	UPROPERTY( config )
	EOnlineIntegrationMode mPreferredOnlineIntegrationMode = EOnlineIntegrationMode::Undefined;

	/** As it was at the start. */
	TOptional<EGraphicsAPI> mInitialConfigGraphicsAPI;

	EGameUserSettingsState mUpdateState = EGameUserSettingsState::EGUSS_Default;
	bool mIsWaitingForModules = false;
};
