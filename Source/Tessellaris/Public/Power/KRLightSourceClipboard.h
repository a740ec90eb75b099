#pragma once

#include "Buildables/KRClipboardRCO.h"
#include "Buildables/KRFactoryClipboard.h"
#include "Power/KRLightSourceControlData.h"
#include "KRLightSourceClipboard.generated.h"

class AKRBuildableLightSource;
class AKRBuildableLightsControlPanel;

/** The copied settings of a light or of a lights control panel. They can be pasted into either. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRLightSourceClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	/** Returns new settings, in the transient package, that hold a copy of the data. */
	static UKRLightSourceClipboardSettings* Create( const FLightSourceControlData& data );

	UPROPERTY( BlueprintReadWrite, Category = "Light" )
	FLightSourceControlData mLightSourceControlData;
};

/** Carries a client's paste of light settings to the server. */
UCLASS()
class TESSELLARIS_API UKRLightSourceClipboardRCO : public UKRClipboardRCO
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( Server, Reliable )
	void Server_PasteSettingsBuildableLight( AKRBuildableLightSource* lightSource, FLightSourceControlData data );

	UFUNCTION( Server, Reliable )
	void Server_PasteSettingsControlPanel( AKRBuildableLightsControlPanel* controlPanel, FLightSourceControlData data );

private:
	/** An object needs one replicated property in order to be sent to its client. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRLightSourceClipboardRCO = false;
};
