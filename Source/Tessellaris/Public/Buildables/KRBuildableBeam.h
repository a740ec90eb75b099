#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "KRBuildableBeam.generated.h"

/** The type of the attachment point at the far end of a beam. */
UCLASS()
class TESSELLARIS_API UKRBeamAttachmentPoint : public UKRAttachmentPointType
{
	GENERATED_BODY()
};

/** A beam of variable length. It reaches along the actor's forward axis, and its mesh is stretched along the mesh's own Z axis. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableBeam : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableBeam( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void OnBuildEffectFinished() override;
	void OnBuildEffectActorFinished() override;
	void GetAttachmentPoints( TArray<const FKRAttachmentPoint*>& out_points ) const override;
	/** Counts one cost for each default length that was begun. */
	int32 GetDismantleRefundReturnsMultiplier() const override;

	/** Sets the length, up to mMaxLength. A beam without a maximum always gets its default length. Server only. */
	void SetLength( float length );

	float GetLength() const { return mLength; }
	float GetSize() const { return mSize; }
	float GetDefaultLength() const { return mDefaultLength; }
	float GetMaxLength() const { return mMaxLength; }

protected:
	UFUNCTION()
	void OnRep_Length();

	/** The width of the cross-section. */
	UPROPERTY( EditDefaultsOnly, Category = "Beam" )
	float mSize = 0.f;

	/** The length of the unscaled mesh; must be above 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Beam" )
	float mDefaultLength = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Beam" )
	float mMaxLength = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_Length )
	float mLength = 0.f;

private:
	/** Not a property, so that a new beam does not copy the owner from the default object. */
	FKRAttachmentPoint mEndAttachmentPoint;
};

/** A beam that is drawn through abstract instances and has no mesh component. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableBeamLightweight : public AKRBuildableBeam
{
	GENERATED_BODY()

public:
	AKRBuildableBeamLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
