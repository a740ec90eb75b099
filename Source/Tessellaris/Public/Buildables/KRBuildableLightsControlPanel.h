#pragma once

#include "Buildables/KRBuildableControlPanelHost.h"
#include "Power/KRLightSourceControlData.h"
#include "KRBuildableLightsControlPanel.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnLightControlPanelStateChanged, bool, isEnabled );

/** A panel that passes power on to the lights behind it, and applies one set of settings to all of them. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableLightsControlPanel : public AKRBuildableControlPanelHost
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return true; }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;
	TSubclassOf<UObject> GetClipboardMappingClass_Implementation() override;

	/** Sets the panel's own state. Switching the lights with it is left to content. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Power" )
	void SetLightEnabled( bool isEnabled );
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsLightEnabled() const { return mIsEnabled; }

	/** Stores the panel's own settings, without applying them to the lights. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Power" )
	void SetLightControlData( const FLightSourceControlData& data );
	UFUNCTION( BlueprintPure, Category = "Power" )
	FLightSourceControlData GetLightControlData() const { return mLightControlData; }

	/** Stores the settings and applies them to every light behind the panel. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Power" )
	void SetLightDataOnControlledLights( const FLightSourceControlData& data );

	/** Broadcast on the server and on clients when the panel is enabled or disabled. */
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnLightControlPanelStateChanged OnLightControlPanelStateChanged;

private:
	/** The server calls it too. */
	UFUNCTION()
	void OnRep_IsEnabled() { OnLightControlPanelStateChanged.Broadcast( mIsEnabled ); }

	UPROPERTY( SaveGame, Replicated )
	FLightSourceControlData mLightControlData;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_IsEnabled )
	bool mIsEnabled = false;
};
