#pragma once

#include "Perception/AISense.h"
#include "AISenseConfig.generated.h"

/** How a listener uses a sense. */
UCLASS(ClassGroup=AI, abstract, EditInlineNew, config=Game)
class AIMODULE_API UAISenseConfig : public UObject
{
	GENERATED_BODY()

public:
	/** Whether the sense is on from the start. */
	UPROPERTY(EditAnywhere, Category=Sense, config)
	bool bStartsEnabled = true;

	virtual TSubclassOf<UAISense> GetSenseImplementation() const { return nullptr; }
	FAISenseID GetSenseID() const { return UAISense::GetSenseID(GetSenseImplementation()); }
	/** Returns the seconds after which a stimulus is forgotten; 0 for never. */
	float GetMaxAge() const { return MaxAge; }
	void SetMaxAge(float NewMaxAge) { MaxAge = NewMaxAge; }

protected:
	UPROPERTY(EditAnywhere, Category=Sense, config)
	float MaxAge = 0.f;
};
