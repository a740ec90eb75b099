#pragma once

#include "Buildables/KRBuildable.h"
#include "Power/KRLightSourceControlData.h"
#include "KRBuildableLightSource.generated.h"

class UKRPowerInfoComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnLightEnabledChanged, bool, isEnabled );

/**
 * A lamp that glows in the colour of one of the world's light colour slots.
 *
 * It draws power whenever it should be on (ShouldLightBeOn), also from a dead circuit. It is lit only if it gets that power.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableLightSource : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableLightSource( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	void OnBuildEffectFinished() override;
	float GetEmissivePower() override { return mHasPower ? 1.f : 0.f; }
	bool GetPoolHandleInitialState() const override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return true; }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;
	TSubclassOf<UObject> GetClipboardMappingClass_Implementation() override;

	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Power" )
	void SetLightEnabled( bool isEnabled );
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsLightEnabled() const { return mIsEnabled; }

	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Power" )
	void SetLightControlData( const FLightSourceControlData& data );
	UFUNCTION( BlueprintPure, Category = "Power" )
	FLightSourceControlData GetLightControlData() const { return mLightControlData; }

	UFUNCTION( BlueprintPure, Category = "Power" )
	FLinearColor GetCurrentLightColor() const { return mCurrentLightColor; }

	/** Returns whether the light is enabled and, if it follows the time of day, it is night. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool ShouldLightBeOn() const { return mIsEnabled && !( mLightControlData.IsTimeOfDayAware && mIsDay ); }
	bool IsLit() const { return mHasPower && ShouldLightBeOn(); }

	/** Returns whether the light gets the power that it draws. False while it draws none. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasPower() const { return mHasPower; }
	/** Returns whether the light's circuit has power and an intact fuse, whether or not the light draws any. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasSufficientPowerConnection() const;
	/** Returns the megawatts that the light draws while it is on. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetDefaultPowerConsumption() const { return mPowerConsumption; }

	/** Called by the buildable subsystem when the light colour slots have changed. */
	void OnLightColorSlotsUpdated( const TArray<FLinearColor>& colors );

	/** Broadcast on the server and on clients when the light is enabled or disabled. */
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnLightEnabledChanged OnBuildableLightSourceStateChanged;

protected:
	// Events for content.
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnLightControlDataSet( const FLightSourceControlData& data );
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnTimeOfDayChangedEvent( bool isDay );
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnUpdateMeshInfo( bool isLit );

	/** Listens to the time of day on the server, while the light follows it. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void OnTimeOfDayChanged( bool isDay );

	/** In megawatts, while the light is on. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerConsumption = 1.f;

private:
	UFUNCTION()
	void OnRep_IsEnabled();
	UFUNCTION()
	void OnRep_LightControlData();
	UFUNCTION()
	void OnRep_HasPower() { UpdateMeshDataAndHandles(); }
	UFUNCTION()
	void OnRep_IsDay();

	void OnHasPowerChanged( UKRPowerInfoComponent* powerInfo );
	/** Starts or stops listening to the time of day. Starting takes over whether it is day now. */
	void SetFollowsTimeOfDay( bool follows );
	void UpdatePowerConsumption();
	void UpdateCurrentLightColor();
	/** Shows the light's state and colour on its meshes. */
	void UpdateMeshDataAndHandles();

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_IsEnabled )
	bool mIsEnabled = true;

	UPROPERTY( EditDefaultsOnly, SaveGame, ReplicatedUsing = OnRep_LightControlData, Category = "Power" )
	FLightSourceControlData mLightControlData;

	UPROPERTY( Transient )
	FLinearColor mCurrentLightColor = FLinearColor::White;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRPowerInfoComponent> mPowerInfo;

	UPROPERTY( ReplicatedUsing = OnRep_HasPower )
	bool mHasPower = false;

	/** Kept up to date only while the light follows the time of day. */
	UPROPERTY( ReplicatedUsing = OnRep_IsDay )
	bool mIsDay = false;
};
