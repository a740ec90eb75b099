#pragma once

#include "KRSubsystem.h"
#include "KRSignSubsystem.generated.h"

class AKRBuildablePixelSign;
class AKRBuildableWidgetSign;
class UKRSignPixelInstanceManager;
class UMaterialInstanceDynamic;
class UTextureRenderTarget2D;
class UWidgetComponent;

/** A sign whose content a client has yet to ask for. */
USTRUCT()
struct FSortedPendingSign
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AKRBuildableWidgetSign> Sign;

	/** The squared distance from the camera, as it was last measured. */
	float DistanceSq = MAX_flt;
};

/** A preset: one drawn face, which all signs of the same content, layout and size share. */
USTRUCT()
struct FMappedSignData
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UMaterialInstanceDynamic> mMaterialInstance;

	UPROPERTY()
	TObjectPtr<UWidgetComponent> mRootWidgetComponent;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableWidgetSign>> Owners;
};

/**
 * Keeps the signs of a world.
 *
 * On a client it asks the server for the content of widget signs, the nearest first and one request at a time. Wherever signs are drawn it keeps their
 * presets, and on every machine it owns the instances of the pixel signs. Nothing of it is saved or replicated.
 */
UCLASS()
class TESSELLARIS_API AKRSignSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRSignSubsystem();

	/** Both log an error and return null if the world has no game state of the game. */
	static AKRSignSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRSignSubsystem* GetSignSubsystem( const UObject* worldContext );
	/** Returns null without logging. Signs use it, because they may reach a client before the game state does. */
	static AKRSignSubsystem* Find( const UObject* worldContext );

	void BeginPlay() override;
	void Tick( float deltaTime ) override;

	// Widget signs

	/** Lists the sign, and on a client queues it. */
	void AddWidgetSign( AKRBuildableWidgetSign* sign );
	void RemoveWidgetSign( AKRBuildableWidgetSign* sign );
	/** On a client, queues the sign unless it is queued already. */
	void NotifySignDataDirty( AKRBuildableWidgetSign* sign );
	/** Allows the next request. */
	void OnDataRequestAnswered() { mHasPendingDataRequest = false; }
	int32 GetNumPendingSigns() const { return mPendingSortedSigns.Num(); }

	// Presets, by the key from AKRBuildableWidgetSign::GenerateGUID

	/** Finds a preset. The pointer is valid until the next one is registered or removed. */
	bool DoesSamePresetExists( uint32 key, FMappedSignData*& out_preset );
	void RegisterNewPreset( AKRBuildableWidgetSign* sign, uint32 key, UWidgetComponent* widgetComponent, UMaterialInstanceDynamic* materialInstance );
	/** Runs the completion, which applies the render target, if the preset still exists. */
	void SetNewRenderTarget( uint32 key, UTextureRenderTarget2D* renderTarget, TFunctionRef<void()> completion );
	UWidgetComponent* GetWidgetByGUID( uint32 key ) const;
	/** Takes the sign out of the owners of a preset. A preset that has no owner left is removed, and its widget component destroyed. */
	void ResolveRemoved( AKRBuildableWidgetSign* sign, uint32 key );

	// Pixel signs

	/** Creates the sign's instances. Signs whose pixel sizes truncate to the same integer share a manager, and the pixel mesh of the first of them. */
	void AddPixelSign( AKRBuildablePixelSign* sign );
	void RemovePixelSign( AKRBuildablePixelSign* sign );

private:
	/** Adds the signs that reached a client before they could find the subsystem. */
	void AddEarlySigns();
	/** Drops destroyed signs from the queue, and sorts the others by their distance from the camera. */
	void UpdateAndSortPendingSigns();
	void RequestNearestSigns();
	UKRSignPixelInstanceManager& FindOrCreatePixelInstanceManager( int32 sizeKey );

	bool mHasPendingDataRequest = false;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableWidgetSign>> mAllWidgetSigns;

	UPROPERTY()
	TArray<FSortedPendingSign> mPendingSortedSigns;

	UPROPERTY()
	TMap<uint32, FMappedSignData> mUniqueSignToRenderTargetSetup;

	/** Holds the pixel instance managers. It is spawned with the first pixel sign. */
	UPROPERTY()
	TObjectPtr<AActor> mSignPixelInstanceActor;

	UPROPERTY()
	TMap<int32, TObjectPtr<UKRSignPixelInstanceManager>> mPixelInstanceManagerMap;

	TArray<TWeakObjectPtr<AKRBuildablePixelSign>> mAllPixelSigns;
};
