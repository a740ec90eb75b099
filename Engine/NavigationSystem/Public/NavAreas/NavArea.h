#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "NavArea.generated.h"

/** A kind of ground on navigation data, with the cost of crossing it. */
UCLASS(Config=Engine, Blueprintable, Abstract)
class NAVIGATIONSYSTEM_API UNavArea : public UObject
{
	GENERATED_BODY()

public:
	/** The factor on the length of a path through the area. Below 1, the search may miss the cheapest way. */
	UPROPERTY(EditAnywhere, Category=NavArea, Config, meta=(ClampMin="0.0"))
	float DefaultCost = 1.f;

	UPROPERTY(EditAnywhere, Category=NavArea, Config)
	FColor DrawColor = FColor(255, 0, 255, 255);

	/** Returns whether the area is a hole in the mesh. */
	virtual bool IsNull() const { return false; }
};

/** The ground that no area modifier covers. */
UCLASS(Config=Engine)
class NAVIGATIONSYSTEM_API UNavArea_Default : public UNavArea
{
	GENERATED_BODY()
};

/** Marks a hole in the navigation data, which nobody may enter. */
UCLASS(Config=Engine)
class NAVIGATIONSYSTEM_API UNavArea_Null : public UNavArea
{
	GENERATED_BODY()

public:
	virtual bool IsNull() const override { return true; }
};

/** Ground that is entered only when there is hardly another way. */
UCLASS(Config=Engine)
class NAVIGATIONSYSTEM_API UNavArea_Obstacle : public UNavArea
{
	GENERATED_BODY()

public:
	UNavArea_Obstacle() { DefaultCost = 1000000.f; }
};
