#pragma once

#include "Engine/DataAsset.h"
#include "Settings/KROptionTypes.h"
#include "Subsystems/EngineSubsystem.h"
#include "UObject/SoftObjectPtr.h"
#include "KRWorldPartitionContentBundleSystem.generated.h"

class FContentBundleClient;
class UContentBundleDescriptor;
struct FAssetData;

/** A set of actors of partitioned maps that can be injected into the world and removed from it at run time. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRWorldPartitionContentBundle : public UDataAsset
{
	GENERATED_BODY()

public:
	UKRWorldPartitionContentBundle();

	void BeginDestroy() override;

	UPROPERTY( EditAnywhere, Category = "Content Bundle" )
	TObjectPtr<UContentBundleDescriptor> mContentBundleDescriptor;

	/** The builds into which the bundle is packaged. It is not read at run time. */
	UPROPERTY( EditAnywhere, Category = "Content Bundle" )
	EIncludeInBuilds mBuildAvailability = EIncludeInBuilds::IIB_PublicBuilds;

	/** Whether the bundle starts enabled. */
	UPROPERTY( EditAnywhere, Category = "Content Bundle" )
	bool mEnabledInRuntime = true;

	/** Whoever changes the availability of the bundle broadcasts this, so that the subsystem repeats its request. */
	FSimpleMulticastDelegate OnAvailabilityChanged;
	FSimpleMulticastDelegate OnDestroyed;
};

/** A bundle that is registered with the engine. */
USTRUCT()
struct TESSELLARIS_API FKRWorldPartitionContentBundleRegistration
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UKRWorldPartitionContentBundle> LoadedContentBundle;

	TSharedPtr<FContentBundleClient> Client;

	/** Whether the content should be injected. */
	bool bEnabled = false;
};

/** Registers every content bundle asset with the engine, and asks for the content of those that are enabled. The switches hold for the whole process. */
UCLASS()
class TESSELLARIS_API UKRWorldPartitionContentBundleSubsystem : public UEngineSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;
	void Deinitialize() override;

	/** Does nothing for a bundle that is not registered. Worlds follow at their next streaming update. */
	UFUNCTION( BlueprintCallable, Category = "Content Bundle" )
	void SetContentBundleEnabled( UKRWorldPartitionContentBundle* bundle, bool enabled );

	/** Returns whether the injection of the bundle's content has been requested. */
	UFUNCTION( BlueprintPure, Category = "Content Bundle" )
	bool IsContentBundleEnabled( UKRWorldPartitionContentBundle* bundle ) const;

	/** Registers a bundle, unless it is registered already. */
	void InitializeContentBundle( UKRWorldPartitionContentBundle* bundle );
	/** Unregisters a bundle, which removes its content. */
	void DestroyContentBundleByPath( TSoftObjectPtr<UKRWorldPartitionContentBundle> path );

	// Hooks for deciding which bundles are used. The subsystem itself does not consult them.
	bool ShouldLoadContentBundle( const FAssetData& assetData ) const { return true; }
	bool ShouldInjectContentBundle( UKRWorldPartitionContentBundle* bundle, bool isEnabled ) const { return isEnabled; }

private:
	void DiscoverContentBundles();
	void OnAssetCreated( const FAssetData& assetData );
	void OnAssetDeleted( const FAssetData& assetData );
	void OnContentBundleAvailabilityChanged( UKRWorldPartitionContentBundle* bundle ) { RefreshBundleContentState( bundle ); }

	/** Asks for the injection or the removal of the content, if the client's state differs from bEnabled. */
	void RefreshBundleContentState( UKRWorldPartitionContentBundle* bundle );

	UPROPERTY()
	TMap<TSoftObjectPtr<UKRWorldPartitionContentBundle>, FKRWorldPartitionContentBundleRegistration> mActiveContentBundles;
};
