/*
 * Collects the definitions of functions that handle or emit requests, and finds them by their
 * UFunction. Registration functions wait in a list, and each lookup runs that list before it
 * searches, so a registration added since the last lookup is found. The caller gets a copy of the
 * definition.
 */
#include "Server/KRRequestManagerRegistry.h"

template<class DefinitionType>
static bool CopyRequestDefinition( const TMap<const UFunction*, DefinitionType>& definitions, const UFunction* function, DefinitionType& out_definition )
{
	// Without a match the output keeps its old content.
	const DefinitionType* const Found = definitions.Find( function );
	if( Found )
	{
		out_definition = *Found;
	}
	return Found != nullptr;
}

FKRRequestManagerRegistry& FKRRequestManagerRegistry::Get()
{
	static FKRRequestManagerRegistry Registry;
	return Registry;
}

void FKRRequestManagerRegistry::ProcessPendingRegistrations()
{
	TArray<FKRRequestHandlerFunctionDefinition> Handlers;
	TArray<FKRRequestEmitterFunctionDefinition> Emitters;
	for( const FKRRequestRegistrationFunction Register : mPendingRegistrations )
	{
		Register( Handlers, Emitters );
	}
	for( const FKRRequestHandlerFunctionDefinition& Handler : Handlers )
	{
		// A function that is registered again replaces its entry, so there is one definition for
		// each.
		mHandlerDefinitions.Add( Handler.Function, Handler );
	}
	for( const FKRRequestEmitterFunctionDefinition& Emitter : Emitters )
	{
		mEmitterDefinitions.Add( Emitter.Function, Emitter );
	}
}

bool FKRRequestManagerRegistry::FindHandlerDefinitionForFunction( const UFunction* function, FKRRequestHandlerFunctionDefinition& out_definition )
{
	ProcessPendingRegistrations();
	return CopyRequestDefinition( mHandlerDefinitions, function, out_definition );
}

bool FKRRequestManagerRegistry::FindEmitterDefinitionForFunction( const UFunction* function, FKRRequestEmitterFunctionDefinition& out_definition )
{
	ProcessPendingRegistrations();
	return CopyRequestDefinition( mEmitterDefinitions, function, out_definition );
}
