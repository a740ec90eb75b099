#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "ContentBundleDescriptor.generated.h"

/** Describes a content bundle: actors of partitioned maps that are in the world only while a client of the bundle asks for them. */
UCLASS()
class ENGINE_API UContentBundleDescriptor : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the name of the descriptor's package, by which a map assigns actors to the bundle. Empty for a descriptor that is in no asset. */
	FString GetPackageRoot() const;
};
