#pragma once

#include "Buildables/KRBuildablePoleBase.h"
#include "KRBuildableSignSupport.generated.h"

class UStaticMesh;

/** The pole that carries a sign. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSignSupport : public AKRBuildablePoleBase
{
	GENERATED_BODY()

public:
	// TODO(Signs): the pole's mesh proxy and instance, choosing mPoleMesh when play begins, and SetPoleScale.

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Only other sign poles line up with a sign support. */
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

	FVector2D GetPoleScale() const { return mPoleScale; }

	/** The height of the pole. Set it before the support begins play. */
	UPROPERTY( SaveGame, Replicated )
	float mHeight = 100.f;

	/** The mesh that fits mHeight. */
	UPROPERTY( Replicated )
	TObjectPtr<UStaticMesh> mPoleMesh;

protected:
	/** The scale of the pole along X and Y. */
	UPROPERTY( EditDefaultsOnly, Category = "Pole" )
	FVector2D mPoleScale = FVector2D( 1., 1. );
};
