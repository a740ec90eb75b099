/*
 * Reads the components of a decoration from the construction script of its Blueprint class, so no
 * actor has to be spawned to learn what it contains. The results are the component templates of
 * the class, not components of a living actor.
 */
#include "Buildables/KRDecorationTemplate.h"

#include "Buildables/KRTriggerBoxTemplate.h"
#include "Character/KRLadderComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"
#include "Engine/SimpleConstructionScript.h"
#include "Rendering/KRPoolableProxyComponentBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDecorationTemplate )

AKRDecorationTemplate::AKRDecorationTemplate() { RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) ); }

TArray<USceneComponent*> AKRDecorationTemplate::GetSignificantComponentsFromSubclass( const UClass* decoratorClass )
{
	// Ladders come before trigger boxes in the result.
	TArray<USceneComponent*> Components;
	Components.Append( GetComponentsFromSubclass<UKRLadderComponent>( decoratorClass ) );
	Components.Append( GetComponentsFromSubclass<UKRTriggerBoxTemplate>( decoratorClass ) );
	return Components;
}

TArray<UKRPoolableProxyComponentBase*> AKRDecorationTemplate::GetPoolAbleComponentsFromSubclass( const UClass* decoratorClass )
{
	return GetComponentsFromSubclass<UKRPoolableProxyComponentBase>( decoratorClass );
}

void AKRDecorationTemplate::ForEachTemplate( const UClass* decoratorClass, const UClass* componentClass, TFunctionRef<void( UActorComponent* )> visit )
{
	// A null or native class fails the cast, and nothing is visited. Only the script of this very
	// class is walked, not those of its parents.
	const UBlueprintGeneratedClass* const ContentClass = Cast<UBlueprintGeneratedClass>( decoratorClass );
	if( !IsValid( ContentClass ) || !ContentClass->SimpleConstructionScript )
	{
		return;
	}
	for( const USCS_Node* Node : ContentClass->SimpleConstructionScript->GetAllNodes() )
	{
		if( !Node->IsEditorOnly() && Node->ComponentTemplate && Node->ComponentTemplate->IsA( componentClass ) )
		{
			// The template is shared by the class, so a visitor that changes it changes what later
			// instances start with.
			visit( Node->ComponentTemplate );
		}
	}
}
