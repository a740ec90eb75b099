#pragma once

#include "Buildables/KRBuildablePipePart.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "KRPipeHyperStart.generated.h"

/** The entrance of a hypertube. Its connection faces the tube, and it works only while a tube is attached. */
UCLASS( Abstract )
class TESSELLARIS_API AKRPipeHyperStart : public AKRBuildablePipePart, public IKRPipeHyperAttachmentSnapTargetInterface
{
	GENERATED_BODY()

public:
	AKRPipeHyperStart();

	bool CanProduce_Implementation() const override;

	/** The distance from the connection to the opening, at which a traveller is ejected. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Hyper Tube" )
	float mOpeningOffset = 100.f;

	/** The factor on a traveller's least speed when he enters here. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Hyper Tube" )
	float mInitialMinSpeedFactor = 1.f;
};
