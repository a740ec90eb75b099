#pragma once

#include "Buildables/KRBuildableStorage.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRCentralStorageContainer.generated.h"

class AKRCentralStorageSubsystem;

/**
 * A storage building that uploads its items to central storage, one at a time.
 *
 * The factory tick only counts the time, on a worker. Each item is moved by a task on the game thread.
 */
UCLASS()
class TESSELLARIS_API AKRCentralStorageContainer : public AKRBuildableStorage, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Factory_Tick( float dt ) override;

	/** Returns whether central storage accepts any of the items that are here. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool CanUploadItem() const;
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool IsUploadInventoryEmpty() const;
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool IsUploadingToCentralStorage() const { return !FMath::IsNearlyEqual( mUploadTimer, NotUploading ); }
	/** Returns the share of the upload time that has passed. It is negative while nothing is uploaded. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	float GetCentralStorageUploadProgress() const;

	/** Moves one item if the timer covers a whole upload time, and keeps the rest of the timer. Game thread only. */
	UFUNCTION()
	void TryUploadItem();
	/** Copies the upload time from the unlock subsystem. */
	UFUNCTION()
	void UpdateTimeToUpload();

	bool UpdateRepresentation() override { return false; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FLinearColor GetActorRepresentationColor() override { return FLinearColor::Black; }

private:
	static constexpr float NotUploading = -1.f;

	/** Counts the time towards the next upload, and posts it. Server only, on any thread. */
	void AdvanceUpload( float dt );

	/** Only the server sets this. */
	UPROPERTY( Transient )
	TObjectPtr<AKRCentralStorageSubsystem> mCentralStorageSubsystem;

	/** Seconds counted towards the next upload, or NotUploading. */
	UPROPERTY( SaveGame, Replicated )
	float mUploadTimer = NotUploading;

	/** Seconds that the upload of one item takes. */
	UPROPERTY( Replicated )
	float mTimeToUpload = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;
};
