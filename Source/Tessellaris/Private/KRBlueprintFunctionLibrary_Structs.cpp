/*
 * Lets Blueprint graphs store a struct of any type in an FKRDynamicStruct and take it out again,
 * and wraps two save structs in objects. The two dynamic struct nodes run through hand-written
 * thunks that read the untyped pin from the script stack, so the struct type is learned only at
 * run time. The save conversions are ordinary calls that copy their argument into a new wrapper.
 */
#include "Blueprint/BlueprintExceptionInfo.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRDynamicStruct.h"
#include "Save/KRSaveHeaderWrapper.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveHeaderWrapper )

FKRDynamicStruct UKRBlueprintFunctionLibrary::MakeDynamicStruct( const int32& structureValue )
{
	// Script calls enter through the thunk below, so only a direct C++ call gets here, and it
	// asserts.
	checkNoEntry();
	return FKRDynamicStruct();
}

DEFINE_FUNCTION( UKRBlueprintFunctionLibrary::execMakeDynamicStruct )
{
	// With a null target the step only records the property and address of the argument. Both must
	// be read before another step overwrites them.
	Stack.StepCompiledIn<FStructProperty>( nullptr );
	const FStructProperty* const Property = CastField<FStructProperty>( Stack.MostRecentProperty );
	const void* const Value = Stack.MostRecentPropertyAddress;
	P_FINISH;

	P_NATIVE_BEGIN;
	FKRDynamicStruct Result;
	if( Property && Property->Struct && Value )
	{
		Result.InitializeAsRaw( Property->Struct, Value );
	}
	else
	{
		// The exception does not leave this function, so the empty Result is still written to the
		// return value.
		FBlueprintCoreDelegates::ThrowScriptException( P_THIS, Stack,
			FBlueprintExceptionInfo( EBlueprintExceptionType::AccessViolation,
				NSLOCTEXT( "KRDynamicStruct", "MakeDynamicStruct_InvalidValue", "Failed to resolve the attribute value parameter for MakeDynamicStruct." ) ) );
	}
	*static_cast<FKRDynamicStruct*>( RESULT_PARAM ) = Result;
	P_NATIVE_END;
}

bool UKRBlueprintFunctionLibrary::BreakDynamicStruct( const FKRDynamicStruct& inDynamicStruct, int32& out_structureValue )
{
	checkNoEntry();
	return false;
}

DEFINE_FUNCTION( UKRBlueprintFunctionLibrary::execBreakDynamicStruct )
{
	// Arguments must be stepped in their declared order. This step also changes the most recent
	// property, so the untyped pin is read after it.
	P_GET_STRUCT( FKRDynamicStruct, DynamicStruct );
	Stack.StepCompiledIn<FStructProperty>( nullptr );
	const FStructProperty* const Property = CastField<FStructProperty>( Stack.MostRecentProperty );
	void* const Value = Stack.MostRecentPropertyAddress;
	P_FINISH;

	P_NATIVE_BEGIN;
	bool IsCopied = false;
	if( !Property || !Value )
	{
		FBlueprintCoreDelegates::ThrowScriptException( P_THIS, Stack,
			FBlueprintExceptionInfo( EBlueprintExceptionType::AccessViolation,
				NSLOCTEXT(
					"KRDynamicStruct", "BreakDynamicStruct_InvalidValue", "Failed to resolve the attribute value parameter for BreakDynamicStruct." ) ) );
	}
	else if( DynamicStruct.IsValid() && Property->Struct && DynamicStruct.GetStruct()->IsChildOf( Property->Struct ) )
	{
		// The held type may derive from the type on the pin, in which case only the base part is
		// copied. A base held for a derived pin is refused with false, since the copy would read
		// past the held value.
		Property->Struct->CopyScriptStruct( Value, DynamicStruct.GetRawValue() );
		IsCopied = true;
	}
	*static_cast<bool*>( RESULT_PARAM ) = IsCopied;
	P_NATIVE_END;
}

UObject* UKRBlueprintFunctionLibrary::Conv_SaveHeaderToObject( const FSaveHeader& inSaveHeader )
{
	// The wrapper is a snapshot in the transient package, so it is not saved with any asset. The
	// caller must keep a reference to it or garbage collection may take it.
	UKRSaveHeaderWrapper* const Wrapper = NewObject<UKRSaveHeaderWrapper>( GetTransientPackage() );
	Wrapper->SaveHeader = inSaveHeader;
	return Wrapper;
}

UObject* UKRBlueprintFunctionLibrary::Conv_SessionSaveStructToObject( const FSessionSaveStruct& inSessionSaveStruct )
{
	UKRSessionSaveStructWrapper* const Wrapper = NewObject<UKRSessionSaveStructWrapper>( GetTransientPackage() );
	Wrapper->SessionSaveStruct = inSessionSaveStruct;
	return Wrapper;
}
