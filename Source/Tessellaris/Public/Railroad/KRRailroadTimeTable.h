#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"
#include "KRRailroadTimeTable.generated.h"

/** The stations that a self-driving train serves, in their order. */
UCLASS()
class TESSELLARIS_API AKRRailroadTimeTable : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	// TODO(Railroad): the stops, which are saved, and the one that the train is heading for.

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }
};
