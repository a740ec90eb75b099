#pragma once

#include "Perception/AISenseConfig.h"
#include "AISenseConfig_Sight.generated.h"

/** Which actors a sense notices. Without teams, everybody is neutral to everybody. */
USTRUCT()
struct AIMODULE_API FAISenseAffiliationFilter
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Sense)
	bool bDetectEnemies = true;

	UPROPERTY(EditAnywhere, Category=Sense)
	bool bDetectNeutrals = false;

	UPROPERTY(EditAnywhere, Category=Sense)
	bool bDetectFriendlies = false;
};

UCLASS(meta=(DisplayName="AI Sight config"))
class AIMODULE_API UAISenseConfig_Sight : public UAISenseConfig
{
	GENERATED_BODY()

public:
	/** The distance at which an actor is first seen. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sense, config)
	float SightRadius = 3000.f;

	/** The distance at which an actor that was seen is lost. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sense, config)
	float LoseSightRadius = 3500.f;

	/** Half the angle of the cone of sight, in degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sense, config)
	float PeripheralVisionAngleDegrees = 90.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sense, config)
	FAISenseAffiliationFilter DetectionByAffiliation;

	virtual TSubclassOf<UAISense> GetSenseImplementation() const override;
};
