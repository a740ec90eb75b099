#pragma once

#include "UObject/Object.h"
#include "EOSMetrics.generated.h"

/** Reports play sessions to the cross-play service. This build has no such service, so every call fails. */
UCLASS()
class TESSELLARIS_API UEOSMetrics : public UObject
{
	GENERATED_BODY()

public:
	void* GetHandle() const { return nullptr; }
	bool InitMetric() { return false; }
	bool BeginPlayerSession() { return false; }
	bool EndPlayerSession() { return false; }
};
