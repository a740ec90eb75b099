#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRNotifyBase.generated.h"

class UKRVertexAnimatedMeshComponent;

/**
 * An effect on the animation of a vertex-animated mesh. Its times are phases of that animation, in seconds at speed 1.
 *
 * All meshes that play the animation share the object, so it never changes. What it has created for a mesh is recorded in that mesh, under the object's
 * name. Two notifies of one mesh therefore need different names.
 */
UCLASS( Abstract, EditInlineNew )
class TESSELLARIS_API UKRNotifyBase : public UObject
{
	GENERATED_BODY()

public:
	/** Returns whether the notify fires once at its trigger time. Any other notify lasts until its end time, and fires in each update to move its effect. */
	virtual bool IsInstantNotify() const { return true; }
	/** Creates or moves the effect for a mesh. time is the phase of its animation. The flag has no meaning yet. */
	virtual void Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const {}
	/** Ends the effect for a mesh. Called again and again while the phase is behind the end time. */
	virtual void Deactivate( UKRVertexAnimatedMeshComponent* component ) const {}

	/** Fires or deactivates a notify if that is due between two phases, and if the distance of the player's view is within the notify's limits. */
	static void TryFireNotify( const float& distance, const float& currentTime, const float& previousTime, UKRVertexAnimatedMeshComponent* component,
		const UKRNotifyBase* notify, bool flag );

	/** The distance from which on the effect plays. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	float MinimumDistance = 0.f;

	/** The distance below which the effect plays; 0 for any distance, whatever the minimum is. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	float MaximumDistance = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	float NotifyTriggerTime = 0.f;

	/** The last phase of a notify that is not instant. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	float EndTime = -1.f;

	/** A label for authors. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	FName DebugName;

	/** A disabled notify is neither fired nor deactivated. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	bool bEnabled = true;
};
