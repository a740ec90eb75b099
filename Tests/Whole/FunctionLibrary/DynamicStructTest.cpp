/*
 * Tests the two script nodes that pack a structure of any type into an FKRDynamicStruct and unpack
 * it again. FDynamicStructNodes calls them by name through ProcessEvent, with variables of its own
 * as arguments. Arguments that are no structure must raise a script exception and give an empty
 * result.
 */
#include "Blueprint/BlueprintExceptionInfo.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRDynamicStruct.h"
#include "LogLines.h"
#include "StructKinds.h"
#include "ValueOf.h"

#include <gtest/gtest.h>

/** Calls the two nodes as a script does: with a property and an address for the parameter that takes any structure. */
struct FDynamicStructNodes
{
	// Parms is raw memory to ProcessEvent, so the structures passed here must list the parameters
	// in the order and types of the function, with the result last.
	static void Call(const TCHAR* Name, void* Parms)
	{
		UClass* const Library = UKRBlueprintFunctionLibrary::StaticClass();
		Library->GetDefaultObject()->ProcessEvent(Library->FindFunctionByName(Name), Parms);
	}
	// The address points into Variables of this object, so the argument must not outlive it.
	FWildcardArgument Variable(const TCHAR* Name)
	{
		FProperty& Property = PropertyOf(FScriptVariables::StaticStruct(), Name);
		return { &Property, Property.ContainerPtrToValuePtr<void>(&Variables) };
	}

	FKRDynamicStruct Make(const FWildcardArgument& Value)
	{
		struct
		{
			FWildcardArgument Value;
			FKRDynamicStruct Result;
		} Parms = { Value, {} };
		Call(TEXT("MakeDynamicStruct"), &Parms);
		return Parms.Result;
	}
	// Value is the target here: on success the structure is written to its address, and so into
	// Variables.
	bool Break(const FKRDynamicStruct& Struct, const FWildcardArgument& Value)
	{
		struct
		{
			FKRDynamicStruct Struct;
			FWildcardArgument Value;
			bool bResult;
		} Parms = { Struct, Value, false };
		Call(TEXT("BreakDynamicStruct"), &Parms);
		return Parms.bResult;
	}

	FScriptVariables Variables;
};

TEST(DynamicStructNodes, PackAnyStructureAndUnpackItAsItselfOrAsItsBase)
{
	FDynamicStructNodes Nodes;
	Nodes.Variables.Richer.Number = 7;
	Nodes.Variables.Richer.Word = TEXT("tin");
	const FKRDynamicStruct Richer = Nodes.Make(Nodes.Variable(TEXT("Richer")));
	const FKRDynamicStruct Plain = Nodes.Make(Nodes.Variable(TEXT("Plain")));
	// Must end the test on failure, since the next line follows the pointer.
	ASSERT_TRUE(Richer.GetValueAs<FRicherKind>());
	EXPECT_EQ(Richer.GetValueAs<FRicherKind>()->Word, TEXT("tin"));

	EXPECT_TRUE(Nodes.Break(Richer, Nodes.Variable(TEXT("Plain"))));
	EXPECT_EQ(Nodes.Variables.Plain.Number, 7);
	// A base lacks the members of the richer structure, and an empty one has none. Both are
	// refused, and the target keeps its word.
	EXPECT_FALSE(Nodes.Break(Plain, Nodes.Variable(TEXT("Richer"))));
	EXPECT_FALSE(Nodes.Break(FKRDynamicStruct(), Nodes.Variable(TEXT("Richer"))));
	EXPECT_EQ(Nodes.Variables.Richer.Word, TEXT("tin"));
}

TEST(DynamicStructNodes, ReportAnArgumentThatIsNoStructure)
{
	FDynamicStructNodes Nodes;
	int32 NumExceptions = 0;
	const FDelegateHandle Handle = FBlueprintCoreDelegates::OnScriptException.AddLambda(
		[&](const UObject*, const FFrame&, const FBlueprintExceptionInfo& Info)
		{
			EXPECT_EQ(Info.GetType(), EBlueprintExceptionType::AccessViolation);
			++NumExceptions;
		});
	// A property that is no structure, a structure without an address, and nothing at all.
	const FWildcardArgument Wrong[] = { Nodes.Variable(TEXT("Number")), { Nodes.Variable(TEXT("Plain")).Property, nullptr }, {} };
	for (const FWildcardArgument& Argument : Wrong)
	{
		EXPECT_FALSE(Nodes.Make(Argument).IsValid());
		EXPECT_FALSE(Nodes.Break(Nodes.Make(Nodes.Variable(TEXT("Plain"))), Argument));
	}
	// Three arguments through two nodes. The inner Make of a plain structure is valid and adds
	// none.
	EXPECT_EQ(NumExceptions, 6);
	// The lambda refers to a local variable, so it must be gone before the test returns.
	FBlueprintCoreDelegates::OnScriptException.Remove(Handle);
}
