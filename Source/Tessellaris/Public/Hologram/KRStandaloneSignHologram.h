#pragma once

#include "Hologram/KRGenericBuildableHologram.h"
#include "KRStandaloneSignHologram.generated.h"

class AKRBuildableSignBase;
class AKRSignPoleHologram;

/**
 * The preview of a sign, whose build class must be an AKRBuildableSignBase.
 *
 * On the ground, and on or under a foundation, the sign rides on a child pole, whose height the player then sets in a second step. Against anything
 * else, and edge to edge with another sign, the pole is disabled.
 */
UCLASS()
class TESSELLARIS_API AKRStandaloneSignHologram : public AKRGenericBuildableHologram
{
	GENERATED_BODY()

public:
	AKRStandaloneSignHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	void OnInvalidHitResult() override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void Scroll( int32 delta ) override;
	int32 GetRotationStep() const override { return IsPoleActive() ? 0 : Super::GetRotationStep(); }
	AKRHologram* GetNudgeHologramTarget() override;
	/** Hands the built poles to the sign. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

	/** Returns the width and the height of the sign. */
	FVector2D GetSignWorldDimensions() const { return mSignWorldDimensions; }

protected:
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	/** A sign that has a pole leaves the floor to it. */
	void CheckValidFloor() override;

	/** The recipe of the pole. Without one, the sign itself stands on the ground. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Sign" )
	TSubclassOf<UKRRecipe> mDefaultSignSupportRecipe;

	UPROPERTY( Replicated )
	TObjectPtr<AKRSignPoleHologram> mChildSignPoleHologram;

private:
	bool IsPoleActive() const;
	void SetPoleDisabled( bool disabled );
	void PlaceOnPole();
	/** Stands the sign or its pole on the hit face. Returns false if that face is left to the generic snapping. */
	bool TryStandOnFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	/** Places the sign against the edge of another one that is nearest to the aim. */
	void SnapToSign( AKRBuildableSignBase& other, const FVector& aim );

	bool mIsAdjustingPoleHeight = false;

	// Copied from the default object of the build class.
	FVector2D mSignWorldDimensions = FVector2D::ZeroVector;
	FVector mPoleOffset = FVector::ZeroVector;
	FVector2D mPoleScale = FVector2D( 1., 1. );
	float mSignToSignOffset = 0.f;
};
