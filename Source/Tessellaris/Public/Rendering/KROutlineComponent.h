#pragma once

#include "Components/SceneComponent.h"
#include "Rendering/KROutlineColor.h"
#include "KROutlineComponent.generated.h"

class AKRBuildEffectActor;
class UInstancedStaticMeshComponent;
class UStaticMeshComponent;

/** The outline of one actor. */
USTRUCT()
struct TESSELLARIS_API FActorOutlineState
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AActor> Actor;

	/** The meshes that are outlined in place of the actor's instanced parts, by name. They render nothing but custom depth. */
	UPROPERTY()
	TMap<FName, TObjectPtr<UStaticMeshComponent>> OutlineProxies;

	UPROPERTY()
	TMap<FName, TObjectPtr<UInstancedStaticMeshComponent>> InstancedOutlineProxies;

	UPROPERTY()
	EOutlineColor OutlineColor = EOutlineColor::OC_NONE;

	/** Whether only the proxies are outlined, and not the actor's own mesh components. */
	UPROPERTY()
	bool OnlyHighlightProxies = false;
};

/**
 * Outlines the actors that a player looks at, aims at or selects. An outline is custom depth with the colour as its stencil value. A shared
 * instance cannot be outlined by itself, so the component outlines a copy of its mesh, a proxy, in its place.
 *
 * An actor has one outline: the last caller sets its colour, and one HideOutline ends it. Only the component of a locally controlled player
 * character does anything. Game thread only.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKROutlineComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	/** Returns the outline component of the first player controller's character; null if that is no player character. */
	static UKROutlineComponent* Get( const UWorld* world );

	bool IsOwnedByLocalPlayer() const;

	/**
	 * Outlines an actor, or changes the outline that it has. OC_NONE hides it.
	 * @param createDefaultProxies Whether the actor's instanced parts get proxies. It is ignored if the actor is outlined already.
	 * @param onlyHighlightProxies Whether the actor's own mesh components are left out.
	 */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	void ShowOutline( AActor* actorToOutline, EOutlineColor color, bool createDefaultProxies, bool onlyHighlightProxies );

	/** Removes an actor's outline and its proxies. It also runs when an outlined actor is destroyed. */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	void HideOutline( AActor* actor );

	/** These return the actor's proxy of this name, and create it without a mesh if there is none. They return null unless the actor is outlined. */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	UStaticMeshComponent* FindOrAddOutlineProxy( const AActor* actor, FName identifier );
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	UInstancedStaticMeshComponent* FindOrAddInstancedOutlineProxy( const AActor* actor, FName identifier );

	/** These destroy the actor's proxy of this name, if it has one. */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	void RemoveOutlineProxy( const AActor* actor, FName identifier );
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	void RemoveInstancedOutlineProxy( const AActor* actor, FName identifier );

	/** Gives the buildings that were marked for dismantling during their build effect an outline of their own. */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	void BuildEffectFinished();

	/** Returns an actor's state; null if it is not outlined or is being destroyed. The pointer is valid until an outline is shown or hidden. */
	FActorOutlineState* GetOutlineStateForActor( const AActor* actor );
	/** Returns an actor's state, even while the actor is being destroyed. */
	const FActorOutlineState* GetOutlineStateForActor( const AActor* actor ) const;

	/** Returns the colour in which the actor is outlined; OC_NONE if it is not. */
	EOutlineColor GetOutlineStateColorForActor( const AActor* actor ) const;

private:
	int32 FindStateIndex( const AActor* actor ) const;

	/** Makes the actor's components and the proxies show the state's colour. */
	void UpdateOutlineState( const FActorOutlineState& state );
	/** Switches the dismantle mode of the actor's running build effect, if it has one. Returns true if the effect draws the outline. */
	bool UpdateBuildEffectOutline( const FActorOutlineState& state );
	/** Returns whether any building that the effect is materialising is marked for dismantling. */
	bool HasDismantleOutlineIn( const AKRBuildEffectActor& effect ) const;

	/** These create and register a proxy without a mesh, and store it in the state under the name. */
	UStaticMeshComponent* CreateOutlineProxy( FActorOutlineState& state, FName identifier );
	UInstancedStaticMeshComponent* CreateInstancedOutlineProxy( FActorOutlineState& state, FName identifier );
	void SetupOutlineProxyComponent( const FActorOutlineState& state, UStaticMeshComponent& proxy );

	void CreateDefaultProxies( FActorOutlineState& state );
	/** Creates one proxy for each of the actor's coloured instance meshes. */
	void CreateColoredInstanceProxies( FActorOutlineState& state );
	/** Creates one instanced proxy for each mesh of a belt, pipe or track. */
	void CreateSplineProxies( FActorOutlineState& state );
	/** Creates one proxy for each of the actor's abstract instances. */
	void CreateLightweightInstanceProxies( FActorOutlineState& state );

	/** The outlines, in the order in which their actors were first outlined. */
	UPROPERTY( Transient )
	TArray<FActorOutlineState> mActorOutlineStates;
};
