#pragma once

#include "CoreMinimal.h"

class UFunction;

/** Describes a reflected function that handles a request. The management server decides what the other members mean. */
struct FKRRequestHandlerFunctionDefinition
{
	const UFunction* Function = nullptr;
	FString RequestName;
	FString ResponseName;
	uint64 PrivilegeMask = 0;
	uint64 Flags = 0;
};

/** Describes a reflected function that sends a request. The management server decides what the other members mean. */
struct FKRRequestEmitterFunctionDefinition
{
	const UFunction* Function = nullptr;
	uint64 Flags = 0;
	FString RequestName;
	FString ResponseName;
	TArray<uint64> ParameterFlags;
};

/** Appends the definitions of one module. It runs again at every look-up. */
using FKRRequestRegistrationFunction = void ( * )( TArray<FKRRequestHandlerFunctionDefinition>&, TArray<FKRRequestEmitterFunctionDefinition>& );

/** Maps reflected functions to their request definitions, for the whole process. It has no lock: modules register first, and one thread looks up. */
class TESSELLARIS_API FKRRequestManagerRegistry
{
public:
	static FKRRequestManagerRegistry& Get();

	void AddPendingRegistration( FKRRequestRegistrationFunction function ) { mPendingRegistrations.Add( function ); }
	/** Runs all registration functions in order. A later definition of a function replaces an earlier one. */
	void ProcessPendingRegistrations();

	/** Each of these processes the registrations, and returns false if the function has no definition. */
	bool FindHandlerDefinitionForFunction( const UFunction* function, FKRRequestHandlerFunctionDefinition& out_definition );
	bool FindEmitterDefinitionForFunction( const UFunction* function, FKRRequestEmitterFunctionDefinition& out_definition );

private:
	TMap<const UFunction*, FKRRequestHandlerFunctionDefinition> mHandlerDefinitions;
	TMap<const UFunction*, FKRRequestEmitterFunctionDefinition> mEmitterDefinitions;
	TArray<FKRRequestRegistrationFunction> mPendingRegistrations;
};

/** Adds a registration function while its module loads. Declare it as a static object. */
struct FKRRequestIORegistrar
{
	explicit FKRRequestIORegistrar( FKRRequestRegistrationFunction function ) { FKRRequestManagerRegistry::Get().AddPendingRegistration( function ); }
};
