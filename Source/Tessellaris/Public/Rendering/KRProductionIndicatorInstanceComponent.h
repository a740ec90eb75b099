#pragma once

#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "KRProductionIndicatorInstanceComponent.generated.h"

enum class EProductionStatus : uint8;

/** The lamp that shows a machine's production status. It is never painted. */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRProductionIndicatorInstanceComponent : public UKRColoredInstanceMeshProxy
{
	GENERATED_BODY()

public:
	// TODO(Rendering): move the instance to the indicator manager's list for the new status.
	void OnProductionStatusChanged( EProductionStatus newStatus ) { mCurrentStatus = newStatus; }
	EProductionStatus GetCurrentStatus() const { return mCurrentStatus; }

private:
	EProductionStatus mCurrentStatus = {};
};
