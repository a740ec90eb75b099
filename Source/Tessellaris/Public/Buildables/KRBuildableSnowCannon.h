#pragma once

#include "Buildables/KRBuildable.h"
#include "Math/Interval.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableSnowCannon.generated.h"

class UKRColoredInstanceMeshProxy;

/** A decoration whose head is tilted when it is placed. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSnowCannon : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildableSnowCannon();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	float GetSignificanceRange() override { return mSignificanceRange; }
	void SetIsSignificant( bool isSignificant ) override { mIsSignificant = isSignificant; }

	UFUNCTION( BlueprintPure, Category = "Snow Cannon" )
	bool GetIsSignificant() const { return mIsSignificant; }

	/** Sets the elevation in degrees, brought into the limits. Call it before the cannon begins play. */
	void SetCannonAngle( int32 angle );
	int32 GetCannonAngle() const { return mCannonAngle; }

	/** Turns the head to the elevation. */
	void UpdateCannonMesh();

	const UKRColoredInstanceMeshProxy* GetHeadMeshComponent() const { return mHeadMeshComponent; }
	FInt32Interval GetAngleLimit() const { return mAngleLimit; }
	int32 GetAngleOffset() const { return mAngleOffset; }

private:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Snow Cannon", meta=(AllowPrivateAccess="true") )
	TObjectPtr<UKRColoredInstanceMeshProxy> mBaseMeshComponent;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Snow Cannon", meta=(AllowPrivateAccess="true") )
	TObjectPtr<UKRColoredInstanceMeshProxy> mHeadMeshComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Snow Cannon" )
	float mSignificanceRange = 20000.f;

	/** The elevations that a player can choose, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Snow Cannon" )
	FInt32Interval mAngleLimit = FInt32Interval( -90, 90 );

	/** The pitch of the head at an elevation of 0, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Snow Cannon" )
	int32 mAngleOffset = 0;

	/** Degrees. */
	UPROPERTY( SaveGame, Replicated )
	int32 mCannonAngle = 0;

	bool mIsSignificant = false;
};
