#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildablePassthrough.generated.h"

class AKRBuildableFoundation;
class UKRConnectionComponent;
class UStaticMeshComponent;

/** One mesh of a passthrough's tube, relative to the passthrough. */
struct FPassthroughTubePiece
{
	UStaticMesh* Mesh = nullptr;
	FVector Location;
	FRotator Rotation;
};

/** A hole through a floor. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePassthroughBase : public AKRBuildable
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( mSnappedBuildingThickness, mCostSegmentLength ); }

	float GetSnappedBuildingThickness() const { return mSnappedBuildingThickness; }
	/** Call it before the passthrough begins play. */
	void SetSnappedBuildingThickness( float thickness ) { mSnappedBuildingThickness = thickness; }

	/** Returns the bottom cap, the middle pieces and the top cap of a passthrough of this class and thickness, in this order. */
	TArray<FPassthroughTubePiece> GetTubePieces( float thickness ) const;

	/**
	 * Appends the foundations that a passthrough of this class would cut through at that placement. A foundation may be listed more than once.
	 * A lightweight foundation is listed as its temporary, which is spawned if need be.
	 */
	void OverlapCheckFoundations(
		UWorld* world, const FVector& location, const FQuat& rotation, float thickness, TArray<AKRBuildableFoundation*>& out_foundations ) const;
	/** Appends the buildings that the clearance test of this passthrough must ignore. */
	virtual void GetIgnoredBuildablesForClearance( TArray<AKRBuildable*>& out_buildables ) const;

protected:
	// The holograms size their previews from the default object.
	friend class AKRPassthroughHologram;
	friend class AKRPassthroughPipeBaseHologram;

	/** The thickness of the building that the hole goes through. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Passthrough" )
	float mSnappedBuildingThickness = 0.f;

	/** The length that one middle piece covers. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	float mMidMeshLength = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	bool mGenerateTunnelCollision = false;

	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	TObjectPtr<UStaticMesh> mCapMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	TObjectPtr<UStaticMesh> mMidMesh;

	/** The rotation of the top cap. The bottom cap is rolled over from it. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	FRotator mEndCapRotation = FRotator::ZeroRotator;

	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	FRotator mMidMeshRotation = FRotator::ZeroRotator;

	/** The offset of the top cap. The bottom cap takes its negation. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	FVector mEndCapTranslation = FVector::ZeroVector;

	/** The thickness that is used when none was measured. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	float mClearanceHeightMin = 100.f;

	/** The width and depth of the box that looks for foundations. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	float mClearanceThickness = 80.f;

	/** The thickness for which the recipe is paid once. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	float mCostSegmentLength = 400.f;

	/** The bottom cap, the middle pieces and the top cap, in this order. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UStaticMeshComponent>> mGeneratedMeshComponents;

private:
	void CreateTunnelCollision();
	void CreateTube();
};

/** A floor hole into whose top and bottom a lift or a pipe is snapped. */
UCLASS()
class TESSELLARIS_API AKRBuildablePassthrough : public AKRBuildablePassthroughBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void GetIgnoredBuildablesForClearance( TArray<AKRBuildable*>& out_buildables ) const override;

	/** Gives the side that is still free as up or down, or the zero vector if both are free. Returns false if both are taken. */
	bool GetValidAttachDirection( FVector& out_direction ) const;
	TSubclassOf<UKRConnectionComponent> GetConnectionComponentClass() const { return mConnectionComponentClass; }

	UKRConnectionComponent* GetBottomSnappedConnection() const { return mBottomSnappedConnection; }
	UKRConnectionComponent* GetTopSnappedConnection() const { return mTopSnappedConnection; }
	void SetBottomSnappedConnection( UKRConnectionComponent* connection );
	void SetTopSnappedConnection( UKRConnectionComponent* connection );
	/** Hands the side into which oldConnection is snapped to newConnection. Returns false if it is snapped into neither. */
	bool ReplaceSnappedConnection( const UKRConnectionComponent* oldConnection, UKRConnectionComponent* newConnection );

	/** Frees the side into which the building is snapped. */
	void OnAttachedBuildableDismantled( AKRBuildable* buildable );

private:
	/** Returns the buildings that are snapped into the bottom and the top, in this order. */
	TArray<AKRBuildable*> GetSnappedBuildables() const;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRConnectionComponent> mBottomSnappedConnection;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRConnectionComponent> mTopSnappedConnection;

	/** The kind of connection that may be snapped into this class of hole. */
	UPROPERTY( EditDefaultsOnly, Category = "Passthrough" )
	TSubclassOf<UKRConnectionComponent> mConnectionComponentClass;
};
