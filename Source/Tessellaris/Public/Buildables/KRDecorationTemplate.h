#pragma once

#include "GameFramework/Actor.h"
#include "KRDecorationTemplate.generated.h"

class UKRPoolableProxyComponentBase;

/** Holds the decoration of a building class. It is never spawned: the component templates of its content class are read as data. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API AKRDecorationTemplate : public AActor
{
	GENERATED_BODY()

public:
	AKRDecorationTemplate();

	/** Returns the templates of type T that the content class adds, in order. A null or native class gives none. */
	template<class T> static TArray<T*> GetComponentsFromSubclass( const UClass* decoratorClass )
	{
		TArray<T*> Components;
		ForEachTemplate( decoratorClass, T::StaticClass(), [ &Components ]( UActorComponent* component ) { Components.Add( static_cast<T*>( component ) ); } );
		return Components;
	}

	/** Returns the templates of the components that a building has only while a player is near. */
	static TArray<USceneComponent*> GetSignificantComponentsFromSubclass( const UClass* decoratorClass );

	/** Returns the templates that mark the building's pooled visuals. */
	static TArray<UKRPoolableProxyComponentBase*> GetPoolAbleComponentsFromSubclass( const UClass* decoratorClass );

private:
	static void ForEachTemplate( const UClass* decoratorClass, const UClass* componentClass, TFunctionRef<void( UActorComponent* )> visit );
};
