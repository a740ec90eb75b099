#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "KRBuildablePipeHyperAttachment.generated.h"

class UKRPipeConnectionComponentBase;

/** A machine that sits in a gap of a hypertube. Dismantling it also refunds the stretch of tube that was cut out for it. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeHyperAttachment : public AKRBuildableFactory, public IKRPipeHyperAttachmentSnapTargetInterface
{
	GENERATED_BODY()

public:
	AKRBuildablePipeHyperAttachment();

	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;

	/** The length of tube that the attachment replaces. */
	UPROPERTY( EditDefaultsOnly, Category = "Hyper Tube" )
	float mAttachmentLength = 300.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection1;

	/** The recipe of the tube that was cut; null if none was. */
	UPROPERTY( EditAnywhere, SaveGame, Category = "Hyper Tube" )
	TSubclassOf<UKRRecipe> mBuiltWithPipelineRecipe;

	/** How many times more that recipe was paid for the whole tube than its two remaining pieces refund. */
	UPROPERTY( EditAnywhere, SaveGame, Category = "Hyper Tube" )
	int32 mBuiltWithPipelineCostMultiplier = 0;
};
