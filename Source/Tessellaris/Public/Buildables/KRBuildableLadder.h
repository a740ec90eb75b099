#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableLadder.generated.h"

class UKRLadderComponent;
class UStaticMesh;
class UStaticMeshComponent;

/** A stack of identical segments that players climb from either side. Only the number of segments is saved; the rest is built from it. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableLadder : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableLadder();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return mNumSegments; }
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override;

	/** Sets the number of segments, limited to 1..mMaxSegmentCount. Clients learn it only when the ladder first replicates to them. */
	void SetNumSegments( int32 numSegments, bool force = false );
	int32 GetNumSegments() const { return mNumSegments; }

	UFUNCTION( BlueprintPure, Category = "Ladder" )
	float GetLadderWidth() const { return mWidth; }
	UFUNCTION( BlueprintPure, Category = "Ladder" )
	float GetLadderMeshHeight() const { return mMeshHeight; }
	UFUNCTION( BlueprintPure, Category = "Ladder" )
	int32 GetMaxLadderSegmentCount() const { return mMaxSegmentCount; }
	UFUNCTION( BlueprintPure, Category = "Ladder" )
	float GetLadderHeight() const { return mNumSegments * mMeshHeight; }
	UStaticMesh* GetLadderSegmentMesh() const { return mLadderSegmentMesh; }

private:
	/** Fits the climbable volumes, the meshes and the clearance box to the number of segments. */
	UFUNCTION()
	void OnRep_NumSegments();
	void UpdateSegmentMeshes();

	FKRClearanceData mLadderClearance;

	UPROPERTY( EditDefaultsOnly, Category = "Ladder" )
	float mWidth = 0.f;

	/** The height of one segment. */
	UPROPERTY( EditDefaultsOnly, Category = "Ladder" )
	float mMeshHeight = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Ladder" )
	TObjectPtr<UStaticMesh> mLadderSegmentMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Ladder" )
	int32 mMaxSegmentCount = 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_NumSegments )
	int32 mNumSegments = 0;

	/** One mesh for each segment, from the bottom. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UStaticMeshComponent>> mLadderMeshes;

	UPROPERTY( VisibleAnywhere, Category = "Ladder" )
	TObjectPtr<UKRLadderComponent> mFrontLadderComponent;

	UPROPERTY( VisibleAnywhere, Category = "Ladder" )
	TObjectPtr<UKRLadderComponent> mBackLadderComponent;
};
