#pragma once

#include "Buildables/KRBuildablePoleBase.h"
#include "InstanceData.h"
#include "KRBuildableSignSupport.generated.h"

class UKRColoredInstanceMeshProxy;
class UStaticMesh;

/** The pole that carries a sign. Its descriptor has a mesh for each height. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSignSupport : public AKRBuildablePoleBase
{
	GENERATED_BODY()

public:
	/** The name of the mesh component. */
	static const FName PoleMeshName;

	AKRBuildableSignSupport();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void OnBuildEffectActorFinished() override;
	bool DoesContainLightweightInstances_Native() const override { return mCanContainLightweightInstances; }
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;
	/** Only other sign poles line up with a sign support. */
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

	FVector2D GetPoleScale() const { return mPoleScale; }
	/** Scales the pole along X and Y. During the build effect it only stores the scale, which is shown when the effect has ended. */
	virtual void SetPoleScale( FVector2D poleScale );

	/** Draws a pole that has a mesh but no pole descriptor. */
	UPROPERTY( EditAnywhere, Category = "Pole" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mPoleComponentProxy;

	/** The height of the pole. Set it before the support begins play. */
	UPROPERTY( SaveGame, Replicated )
	float mHeight = 100.f;

	/** The mesh that fits mHeight. */
	UPROPERTY( Replicated )
	TObjectPtr<UStaticMesh> mPoleMesh;

protected:
	/** The instance that draws a pole with a pole descriptor. */
	UPROPERTY()
	FInstanceData mPoleInstanceData;

	/** The scale of the pole along X and Y. */
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	FVector2D mPoleScale = FVector2D( 1., 1. );
};
