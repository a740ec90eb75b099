#pragma once

#include "UObject/Object.h"
#include "KRCircuitGroup.generated.h"

class AKRBuildableCircuitBridge;
class FDebugDisplayInfo;
class UCanvas;
class UKRCircuit;

/** The circuits that active bridges join, simulated as one. Groups exist on the server only. When they are rebuilt, some are used again. */
UCLASS( Abstract )
class TESSELLARIS_API UKRCircuitGroup : public UObject
{
	GENERATED_BODY()

public:
	/** Adds a circuit to the group. */
	virtual void PushCircuit( UKRCircuit* circuit ) {}
	/** Puts the group back into the state of a new one, without circuits. Called on every old group before the groups are rebuilt. */
	virtual void ResetCircuitGroup() {}

	/** Adds up what the members of the circuits need and offer. Several threads run this at once, each for a group of its own. */
	virtual void SumUpCircuits() {}
	/**
	 * Runs after all groups were summed up, and before any of them ticks. Returns true if it changed which circuits are bridged; all groups are then
	 * rebuilt, summed up and pre-ticked again.
	 */
	virtual bool PreTickCircuitGroup( float deltaTime ) { return false; }
	/** Simulates one frame. */
	virtual void TickCircuitGroup( float deltaTime ) {}

	/** Called by every active, connected bridge of the group after the groups were rebuilt. */
	virtual void VisitCircuitBridge( AKRBuildableCircuitBridge* circuitBridge ) {}

	virtual void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent ) {}
};
