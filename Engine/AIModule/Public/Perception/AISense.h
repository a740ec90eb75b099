#pragma once

#include "Perception/AIPerceptionTypes.h"
#include "UObject/Object.h"
#include "AISense.generated.h"

class UAIPerceptionComponent;
class UAIPerceptionSystem;

/** One way of noticing actors. The perception system of each world has one object of each sense that somebody uses. */
UCLASS(ClassGroup=AI, abstract, config=Engine)
class AIMODULE_API UAISense : public UObject
{
	GENERATED_BODY()

public:
	static FAISenseID GetSenseID(const TSubclassOf<UAISense> SenseClass);
	template<typename TSense> static FAISenseID GetSenseID() { return GetSenseID(TSense::StaticClass()); }
	FAISenseID GetSenseID() const { return GetSenseID(GetClass()); }

	/** Tells the listeners what the sense notices. */
	virtual void Update(UAIPerceptionSystem& System, float DeltaSeconds) {}
};
