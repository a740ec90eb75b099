#pragma once

#include "MVVMViewModelBase.h"
#include "Online/KRSessionSettings.h"
#include "KRSessionSettingsModel.generated.h"

/**
 * The pending definition, profile and name of a session, which a settings screen edits until UKRSessionSettings::ApplySettingsModel applies them.
 *
 * The HasPending functions and RequiresSessionRestart are notified like fields. Names are compared without regard to case.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRSessionSettingsModel : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	/** Starts from the running session's definition or, without a game mode, from the chosen one. */
	void Initialize( UKRSessionSettings* settings, AKRGameMode* gameMode );

	/** Sets the pending definition, with its current profile. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetSessionDefinition( USessionDefinition* definition );
	/** Sets the pending profile. A path of another definition than the pending one is ignored. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetSessionProfile( const FSessionProfilePath& path );
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetSessionName( const FString& sessionName );
	UFUNCTION()
	void SetCurrentSessionName( const FString& sessionName );
	/** Discards all pending values. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void Reset();

	USessionDefinition* GetSessionDefinition() const { return mSessionDefinition; }
	UFUNCTION( BlueprintPure, Category = "Session" )
	FName GetSessionProfile() const { return mSessionSettingsProfile.ProfileName; }
	UFUNCTION( BlueprintPure, Category = "Session" )
	FString GetSessionName() const { return mSessionName; }
	bool IsInGameSettingsModel() const { return mInGameSettingsModel; }

	UFUNCTION( BlueprintPure, Category = "Session" )
	bool HasPendingSessionDefinition() const { return mSessionDefinition != mDefaultSessionDefinition; }
	UFUNCTION( BlueprintPure, Category = "Session" )
	bool HasPendingSessionProfile() const;
	UFUNCTION( BlueprintPure, Category = "Session" )
	bool HasPendingSessionName() const { return !mSessionName.IsEmpty() && mSessionName != mCurrentSessionName; }
	UFUNCTION( BlueprintPure, Category = "Session" )
	bool RequiresSessionRestart() const { return mInGameSettingsModel && mSessionDefinition != mActiveSessionDefinition; }

protected:
	/** The definition to which Reset returns. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TObjectPtr<USessionDefinition> mDefaultSessionDefinition;

	/** The pending definition. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TObjectPtr<USessionDefinition> mSessionDefinition;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TObjectPtr<USessionDefinition> mActiveSessionDefinition;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TObjectPtr<USessionDefinition> mCurrentSessionDefinition;

	/** The pending profile. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FSessionSettingsProfile mSessionSettingsProfile;

	/** The name of the running session. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FString mCurrentSessionName;

	/** The pending name; empty for no change. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FString mSessionName;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	bool mInGameSettingsModel = false;

private:
	void OnActiveSessionDefinitionChanged( USessionDefinition* definition );
	void OnCurrentSessionDefinitionChanged( USessionDefinition* definition );
	/** Returns the current profile of the pending definition; an empty one without a definition. */
	FSessionSettingsProfile FindCurrentProfile() const;
	void SetPendingProfile( const FSessionSettingsProfile& profile );

	UPROPERTY()
	TObjectPtr<UKRSessionSettings> mSessionSettings;
};
