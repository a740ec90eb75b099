/*
 * Wraps a shared path in a UObject for Blueprints; the queries accept a missing path, which counts
 * as invalid and has length -1.
 */
#pragma once

#include "NavigationData.h"
#include "NavigationPath.generated.h"

/** A path as an object, for content. */
UCLASS(BlueprintType)
class NAVIGATIONSYSTEM_API UNavigationPath : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(BlueprintReadOnly, Category=Navigation)
	TArray<FVector> PathPoints;

	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	bool IsValid() const { return SharedPath && SharedPath->IsValid(); }
	/* Also returns false without a path, so only together with IsValid does it tell a complete
	   path. */
	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	bool IsPartial() const { return SharedPath && SharedPath->IsPartial(); }
	/** Returns -1 for an invalid path. */
	UFUNCTION(BlueprintCallable, Category="AI|Navigation")
	double GetPathLength() const { return IsValid() ? SharedPath->GetLength() : -1.0; }

	void SetPath(FNavPathSharedPtr NewSharedPath);
	FNavPathSharedPtr GetPath() const { return SharedPath; }

private:
	FNavPathSharedPtr SharedPath;
};
