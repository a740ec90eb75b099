#pragma once

#include "Components/ActorComponent.h"
#include "Rendering/KROutlineColor.h"
#include "KROutlineComponent.generated.h"

/** Outlines the actors that a local player looks at or aims at. An actor has one outline: the last caller sets its colour. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKROutlineComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** Returns the outline component of a character; null if the character is null or has none. */
	static UKROutlineComponent* Get( const AActor* character );

	// TODO(Rendering): draw the outlines through proxy meshes, and forget an actor when it is destroyed. Until then only the colour is kept.
	void ShowOutline( AActor* actor, EOutlineColor color, bool createDefaultProxies = true, bool onlyHighlightProxies = false )
	{
		mOutlineColors.Add( actor, color );
	}
	void HideOutline( AActor* actor ) { mOutlineColors.Remove( actor ); }

	/** Returns the colour in which the actor is outlined; OC_NONE if it is not. */
	EOutlineColor GetOutlineStateColorForActor( AActor* actor ) const { return mOutlineColors.FindRef( actor ); }

private:
	TMap<TWeakObjectPtr<AActor>, EOutlineColor> mOutlineColors;
};
