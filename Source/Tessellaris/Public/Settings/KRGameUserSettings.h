#pragma once

#include "GameFramework/GameUserSettings.h"
#include "InputCoreTypes.h"
#include "Misc/Optional.h"
#include "Scalability.h"
#include "Settings/KROptionInterface.h"
#include "Templates/Function.h"
#include "KRGameUserSettings.generated.h"

class FAutoConsoleVariableSink;
class IConsoleVariable;
class UMaterialParameterCollection;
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

UENUM( BlueprintType )
enum class EUpscalingMethod : uint8
{
	EUM_None,
	EUM_TSR,
	EUM_DLSS,
	EUM_FSR,
	EUM_XeSS
};

/** The operation that the user settings are currently performing. */
UENUM()
enum class EGameUserSettingsState : uint8
{
	EGUSS_Default,
	EGUSS_Init,
	EGUSS_Applying,
	EGUSS_Reset,
	EGUSS_Reverting
};

/** The keys that a player has bound to an input action. */
USTRUCT( BlueprintType )
struct FKRCustomInputActionMapping
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	FName ActionName;

	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	FKey PrimaryKey;

	/** The keys that must be held together with the main key. */
	UPROPERTY( BlueprintReadWrite, Category = "Input" )
	TArray<FKey> ModifierKeys;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnArachnophobiaModeChanged, bool, isArachnophobiaMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOnlineIntegrationModeChanged, EOnlineIntegrationMode, newMode );

/**
 * The settings that the player, or the server's operator, has chosen on this machine. The engine creates the only instance.
 *
 * Only values that the user has chosen are saved. They are saved on each apply, before each map load, on exit, and when the console has changed a
 * value.
 */
UCLASS()
class TESSELLARIS_API UKRGameUserSettings : public UGameUserSettings, public IKROptionInterfaceImpl
{
	GENERATED_BODY()

public:
	/** Returns the engine's user settings, or null if they are not of this class. */
	static UKRGameUserSettings* GetKRGameUserSettings();
	/** Returns the user settings as an option interface; empty if there are none. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	static TScriptInterface<IKROptionInterface> GetOptionInterface();
	/** Returns the first game world. */
	static UWorld* GetGameWorld();

	// --- Start ---

	void LoadSettings( bool bForceReload = false ) override;
	void TryInitUserSettings() { InitUserSettings(); }
	/** Initialises the settings. Runs once for each object. */
	void InitUserSettings();
	/** Returns whether the module is loaded. If it is not, logs that once. */
	bool AwaitModuleLoadIfNeeded( FName moduleName );
	/** Menus call these two before they show the video options. They do nothing, because there is no hardware to detect. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void TryAutoDetectSettings() {}
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void TestSavedValues() {}

	/** Broadcast when the settings exist and have their values. Code that runs earlier waits for it. */
	TMulticastDelegate<void()> mOnUserSettingsInitialized;

	// --- Saving and applying, in KRGameUserSettings_Save.cpp and KRGameUserSettings_Video.cpp ---

	void SaveSettings() override;
	void ApplySettings( bool bCheckForCommandLineOverrides ) override;
	void ApplyNonResolutionSettings() override;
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
	void RevertUnsavedChanges() override;
	void ResetAllSettingsToDefault() override;
	void ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory ) override;
	bool IsGlobalManager() const override { return true; }
	/** Returns true unless a game world has a game mode other than the main menu's. So it is also true on a client, which has no game mode. */
	bool IsInMainMenu() const override;
	IKROptionInterface* GetPrimaryOptionInterface( UWorld* world ) const override;

	// --- Console variables, in KRGameUserSettings_Save.cpp ---

	/** Copies values that were changed through the console into the settings. */
	void UpdateCvars();
	void CheckForCvarOverrides();
	void CheckForVideoCvarOverrides() { CheckForCvarOverrides(); }
	static void SetCvarValue( const FString& cvar, int32 value );
	static void SetCvarValue( const FString& cvar, float value );
	/** Returns whether the name of a console variable is usable; false for a blank name. */
	static bool ValidateCVar( FString cvar );

	// --- The player's own keys, in KRGameUserSettings_Keys.cpp. None of these saves the settings ---

	/** Returns false, and leaves out_mapping as it is, if the player has not rebound the action. */
	bool GetPlayerMappedKey( FName actionName, FKRCustomInputActionMapping& out_mapping ) const;
	/** Replaces the action's entry in its place, or appends one. */
	void AddPlayerMappedKey( const FKRCustomInputActionMapping& mapping );
	void RemoveAllPlayerMappedKeys() { mPlayerMappedKeys.Empty(); }
	UFUNCTION( BlueprintPure, Category = "Settings" )
	TArray<FKRCustomInputActionMapping> GetPlayerMappedKeys() const { return mPlayerMappedKeys; }

	// --- Debugging, in KRGameUserSettings_Debug.cpp ---

	/** Appends lines that describe each setting that is not at its default, the video mode and the languages. */
	void GetOptionsDebugData( TArray<FString>& out_debugData ) const;
	/** Logs those lines. */
	void DumpDynamicOptionsSettings() const;

	// --- Effects of individual settings, in KRGameUserSettings_Options.cpp ---

	void SetupBindings();
	UFUNCTION()
	void OnArachnophobiaModeUpdated( FString updatedCvar );
	UFUNCTION()
	void OnNetworkQualityUpdated( FString updatedCvar );
	/** Writes the chosen network quality into the configuration of players, net drivers and bandwidth limits. */
	void RefreshNetworkQualityValues();

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetPreferredOnlineIntegrationMode( EOnlineIntegrationMode mode );
	EOnlineIntegrationMode GetPreferredOnlineIntegrationMode() const { return mPreferredOnlineIntegrationMode; }
	void OnOnlineIntegrationModeUpdated();

	UFUNCTION( BlueprintPure, Category = "Settings" )
	bool ShouldShowFirstLaunchPopUpScreen() const;
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void MarkFirstLaunchPopUpScreenAccepted();

	// --- Languages, in KRGameUserSettings_Options.cpp. Culture names such as "sv-SE" identify them ---

	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetPrimaryLanguage( const FString& language );
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetSecondaryLanguage( const FString& language ) { mSecondaryLanguage = language; }
	UFUNCTION( BlueprintPure, Category = "Settings" )
	FString GetSecondaryLanguage() const { return mSecondaryLanguage; }
	/** Toggles between the primary and the secondary language, if quick switching is enabled. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void QuickSwitchLanguage();
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void ResetLanguageToPrimary();
	UFUNCTION( BlueprintPure, Category = "Settings" )
	TMap<FString, FText> GetLanguageData() const { return mLanguageData; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetLanguageData( const TMap<FString, FText>& languageData ) { mLanguageData = languageData; }

	// --- Video, in KRGameUserSettings_Video.cpp ---

	/** Returns the graphics API that the configuration asks for. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	EGraphicsAPI GetCurrentConfigGraphicsAPI() const;
	/** Returns the graphics API that is running. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	EGraphicsAPI GetCurrentActiveGraphicsAPI() const;
	/**
	 * Returns whether something other than the configuration has chosen the graphics API: the command line, or an engine that could not start the
	 * configured one. Otherwise leaves out_graphicsAPI as it is.
	 */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	bool GetForcedGraphicsAPI( EGraphicsAPI& out_graphicsAPI ) const;
	/** Chooses the graphics API for the next start. The choice is written to disk with the next save. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetCurrentConfigGraphicsAPI( EGraphicsAPI graphicsAPI );

	/** Returns whether the video mode differs from the last confirmed one, which is restored when a new mode is not confirmed. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	virtual bool IsStableVideoModeDirty() const;
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	virtual void ResetVideoModeToLatestStable();
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	virtual void ConfirmStableVideoMode();
	void SanitizeResolution();
	/** Switches between full screen and a window, and confirms the new mode at once. */
	void ToggleFullscreenMode();

	/** Sets the values of the chosen video quality preset as pending changes. */
	void OnVideoQualityUpdated( FString updatedCvar, FVariant value );
	/** Does the same with the preset that the menu shows. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void UpdateVideoQuality();
	/** Returns whether a setting, applied or pending, differs from the chosen preset. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	bool IsUsingCustomVideoQualitySettings() const;
	// The command line cannot choose a preset.
	void HandleCmdLineVideoQuality() {}
	void TestCmdLineVideoQuality() {}
	bool HasVideoQualityCmdLineArg() const { return false; }
	bool GetCmdLineVideoQualityLevel( int32& out_level ) const { return false; }
	/** Refreshes the menu row of the video quality preset, because other settings may no longer match the preset. */
	void UpdateVideoQualityCvars( const FString& updatedCvar );
	/** Returns the value that a preset may set for a variable: a preset never turns an upscaler on. */
	FString ValidateScalabilityValue( const FString& cvar, const FString& value ) const;
	/** Returns the variable's value in the chosen quality level, or -1 if that level does not set it. */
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

	// --- Upscaling, in KRGameUserSettings_Video.cpp. None of the upscalers that the engine does not bring is supported ---

	/** Selects the preset that suits the anti-aliasing method: at once if force is set, otherwise as a pending change. */
	void OnAntiAliasingMethodUpdated( FString updatedCvar, FVariant value, bool force );
	void OnUpscalingPresetUpdated( FString updatedCvar, FVariant value );
	/** Returns whether the screen percentage differs from that of the chosen upscaling preset. */
	UFUNCTION( BlueprintPure, Category = "Settings" )
	bool IsUsingCustomScreenPercentage() const;
	/** Turns the console variable of this upscaler on, and those of the others off. */
	void SetUpscalerCVars( EUpscalingMethod method );
	bool IsUsingThirdPartyUpscaler() const;
	EUpscalingMethod ValidateUpscalingMethod( EUpscalingMethod method, bool isEnabled ) const { return EUpscalingMethod::EUM_None; }
	UFUNCTION( BlueprintPure, Category = "Settings" )
	static bool IsDLSSSupported() { return false; }
	UFUNCTION( BlueprintPure, Category = "Settings" )
	static bool IsXeSSSupported() { return false; }

	// --- The hardware benchmark, in KRGameUserSettings_Benchmark.cpp. Its score selects a video quality preset ---

	/** Measures the hardware. Changes no setting. */
	void RunHardwareBenchmark( int32 WorkScale = 10, float CPUMultiplier = 1.f, float GPUMultiplier = 1.f ) override;
	/** Chooses the preset that suits the last measurement, as a pending change. */
	void ApplyHardwareBenchmarkResults() override;
	/** Does both, and returns a text that says so. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	FString RunAndApplyHardwareBenchmark( int32 workScale, float cpuMultiplier, float gpuMultiplier );
	int32 GetVideoQualityLevelFromHardwareBenchmark();
	/** Makes the preset that suits the last measurement, and its values, the defaults. Settings that the user has chosen keep their values. */
	void SetDefaultValuesFromHardwareBenchmark();

	// --- Audio, in KRGameUserSettings_Options.cpp. Settings whose key begins with "RTPC." are parameters of the audio engine ---

	void SetupAudioSettingBindings();
	void SetupAudioOption( const FString& key );
	UFUNCTION()
	void UpdateAudioOption( FString updatedCvar );

	// --- Settings that are applied to a world when it begins play, in KRGameUserSettings_Video.cpp ---

	/** Writes the colours of holograms into the material parameters of a world. */
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void ApplyHologramColoursToCollectionParameterInstance( UObject* worldContext );
	UMaterialParameterCollection* GetHologramMaterialCollectionAsset() const;
	// The components of a colour are red, green and blue. A new colour reaches a world when the function above is called for it.
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetHologramColour( FVector newColour ) { mBuildHologramColour = newColour; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetDismantleHologramColour( FVector newColour ) { mDismantleHologramColour = newColour; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetInvalidPlacementHologramColour( FVector newColour ) { mInvalidPlacementHologramColour = newColour; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void SetSoftClearanceHologramColour( FVector newColour ) { mSoftClearanceHologramColour = newColour; }
	const FVector& GetBuildHologramColour() const { return mBuildHologramColour; }
	UFUNCTION( BlueprintCallable, Category = "Settings" )
	void UpdateFoliageLoadingDistance( UObject* worldContext );
	/** Updates the field of view scaling in every game world. */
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
	/** Sets the settings that the user has not chosen to the values of the video quality preset. */
	void InitVideoQualityValues();
	void InitUpscalingPresetValue();
	/** Upscalers and frame generation need no initialisation here. */
	void InitUpScalingMethod() {}
	void InitFrameGeneration() {}

private:
	/** Parses a scalability section's value for a console variable, in the type of the setting of the same name. Returns an empty variant for strings. */
	static FVariant ReadScalabilityValue( const IConsoleVariable& cvar, const FString& text, const UKRUserSettingApplyType& setting );
	/** Visits the settings that a video quality preset names, each with the preset's value for it. */
	void ForEachPresetValue( int32 level, TFunctionRef<void( UKRUserSettingApplyType& setting, const FVariant& value )> visitor ) const;

	/** Returns the index of the action's entry in mPlayerMappedKeys, or INDEX_NONE. */
	int32 FindPlayerMappedKey( FName actionName ) const;
	/** Appends the lines that compare six video settings with their console variables. */
	void GetVideoSettingsDebugData( TArray<FString>& out_debugData ) const;

	static void CVarSinkHandler();
	static FAutoConsoleVariableSink mCVarSink;

	void OnPreMapLoad( const FString& mapName ) { OnExitToMainMenu(); }
	void OnModuleChanged( FName moduleName, EModuleChangeReason reason ) {}
	/** Returns the applied value of a setting, or the default if there is no such setting or it has another type. */
	template<typename T> T GetValue( const TCHAR* key, T defaultValue = T() ) const;

	/** Maps each configuration key of the network quality to the number of the section that it is written to. */
	static const TMap<FString, int32> NETWORK_QUALITY_CONFIG_MAPPINGS;

	UPROPERTY( Transient )
	TMap<FString, TObjectPtr<UKRUserSettingApplyType>> mUserSettings;

	UPROPERTY( config )
	TArray<FKRCustomInputActionMapping> mPlayerMappedKeys;

	UPROPERTY()
	FOptionUpdated OptionUpdatedDelegate;

	/** The saved values of integer and bool settings. */
	UPROPERTY( config )
	TMap<FString, int32> mIntValues;

	UPROPERTY( config )
	TMap<FString, float> mFloatValues;

	TArray<FString> mAudioOptionKeys;

	/** What the last benchmark has returned; without one, the scores are -1. */
	Scalability::FQualityLevels mHardwareBenchmarkResults;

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

	/** The graphics API that was configured when the process started. */
	TOptional<EGraphicsAPI> mInitialConfigGraphicsAPI;

	EGameUserSettingsState mUpdateState = EGameUserSettingsState::EGUSS_Default;
	bool mIsWaitingForModules = false;
};
