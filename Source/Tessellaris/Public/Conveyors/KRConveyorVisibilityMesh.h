#pragma once

#include "Components/StaticMeshComponent.h"

#include <atomic>

#include "KRConveyorVisibilityMesh.generated.h"

class AKRBuildableConveyorBase;

/** An unseen box around a conveyor. When the renderer finds it in a view, it tells the item subsystem to draw the conveyor's items. */
UCLASS( Abstract )
class TESSELLARIS_API UKRConveyorVisibilityMesh : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UKRConveyorVisibilityMesh();

	void BeginPlay() override;

	/** Reports the component to the item subsystem, unless it is reported already or stands in a blueprint designer. Any thread may call this. */
	void ReportVisibility() const override;

	/** Returns whether the item subsystem holds the component in its queue or in its list of conveyors in view. */
	bool IsReported() const { return mIsReported; }

	/** Returns null before play begins, and if the owner is not the kind of conveyor that the component is made for. */
	AKRBuildableConveyorBase* GetConveyor() const { return mOwnerConveyor; }

protected:
	/** Returns the owner if it is the kind of conveyor that the component is made for. */
	virtual AKRBuildableConveyorBase* FindOwnerConveyor() const PURE_VIRTUAL( UKRConveyorVisibilityMesh::FindOwnerConveyor, return nullptr; );

private:
	friend class AKRConveyorItemSubsystem;

	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableConveyorBase> mOwnerConveyor;

	mutable std::atomic<bool> mIsReported = false;
};
