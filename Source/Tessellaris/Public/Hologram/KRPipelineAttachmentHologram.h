#pragma once

#include "Hologram/KRPipeAttachmentHologram.h"
#include "KRPipelineAttachmentHologram.generated.h"

/**
 * The preview of a building that sits in a pipeline, such as a valve.
 *
 * Building it splits the pipeline in two. Near an end the pipeline stays whole, and the building goes between that end and what it was linked to.
 */
UCLASS()
class TESSELLARIS_API AKRPipelineAttachmentHologram : public AKRPipeAttachmentHologram
{
	GENERATED_BODY()

public:
	AKRPipelineAttachmentHologram();

	void BeginPlay() override;

protected:
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;
	bool MeetsEndOf( const AKRBuildablePipeBase& pipe ) const override;

	/** Whether each output of the hologram shows an arrow. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	bool mUseProducerDirectionalArrow = true;

	/** Where an arrow lies, relative to its output. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	FVector mProducerArrowRelativeLocation = FVector( 0.0, 0.0, 200.0 );

	UPROPERTY()
	TArray<TObjectPtr<UStaticMeshComponent>> mProducerComponentArrows;

private:
	void CreateProducerArrow( UKRPipeConnectionComponentBase& connection );
	void InsertIntoSnappedPipeline( AKRBuildable& building ) const;
};

/** The preview of a pipe junction. One click places it, and on a pipe scrolling turns it around that pipe. */
UCLASS()
class TESSELLARIS_API AKRPipelineJunctionHologram : public AKRPipelineAttachmentHologram
{
	GENERATED_BODY()

public:
	AKRPipelineJunctionHologram();

	int32 GetRotationStep() const override { return mSnappedPipe || mSnappedBuilding ? 45 : Super::GetRotationStep(); }

protected:
	void MoveToSidePipes() override;
};
