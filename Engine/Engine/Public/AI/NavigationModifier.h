#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"

class UNavArea;
class UPrimitiveComponent;

/** A region in which all ground is an area of one kind. */
struct FAreaNavModifier
{
	FBox Bounds{ ForceInit };
	TSubclassOf<UNavArea> AreaClass;

	const FBox& GetBounds() const { return Bounds; }
	TSubclassOf<UNavArea> GetAreaClass() const { return AreaClass; }
};

/** All that an object changes on the ground around it. */
struct ENGINE_API FCompositeNavModifier
{
	/** Adds the region that a component covers. The stand-in takes the box around the component. */
	void CreateAreaModifiers(const UPrimitiveComponent* PrimComp, const TSubclassOf<UNavArea> AreaClass);
	const TArray<FAreaNavModifier>& GetAreas() const { return Areas; }

private:
	TArray<FAreaNavModifier> Areas;
};
