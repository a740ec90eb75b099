#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "KRBuildablePipelineAttachment.generated.h"

/**
 * A small building that sits in a pipe run and holds fluid itself. Its class must have at least two pipe connections.
 *
 * The pipe that it was built onto is linked to "Connection0" and "Connection1". When the attachment is dismantled, those two pipes become one again.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipelineAttachment : public AKRBuildableFactory,
													   public IKRFluidIntegrantInterface,
													   public IKRPipeAttachmentSnapTargetInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePipelineAttachment();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Dismantle_Implementation() override;
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

	FFluidBox* GetFluidBox() override { return &mFluidBox; }
	TArray<UKRPipeConnectionComponent*> GetPipeConnections() override { return mPipeConnections; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mRadius = 75.f;

	/** The capacity in cubic metres with two connections. Every further connection adds half of it. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mFluidBoxVolume = FFluidBox::MinVolume;

	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;

	/** All pipe connections, sorted by name. */
	UPROPERTY()
	TArray<UKRPipeConnectionComponent*> mPipeConnections;

	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> mCachedFluidDescriptor;

private:
	void SetupFluidBox();
	/** Links the two pipe ends that meet inside the attachment, and merges their pipelines if they allow it. */
	void JoinNeighbours();
};
