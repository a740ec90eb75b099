#pragma once

#include "Perception/AIPerceptionTypes.h"
#include "UObject/Object.h"
#include "AISense.generated.h"

class UAIPerceptionComponent;
class UAIPerceptionSystem;

/** A way to perceive actors. The perception system of each world has one object for each sense that is used. */
UCLASS(ClassGroup=AI, abstract, config=Engine)
class AIMODULE_API UAISense : public UObject
{
	GENERATED_BODY()

public:
	static FAISenseID GetSenseID(const TSubclassOf<UAISense> SenseClass);
	template<typename TSense> static FAISenseID GetSenseID() { return GetSenseID(TSense::StaticClass()); }
	FAISenseID GetSenseID() const { return GetSenseID(GetClass()); }

	/** Reports what the sense perceives to the listeners. */
	virtual void Update(UAIPerceptionSystem& System, float DeltaSeconds) {}
};
