/*
 * Writes a function call into a bit stream and carries it out at the other end. The function
 * travels as a number that counts NetFields from the root class down, so both ends need the same
 * fields in the same order. ReadFunction has to consume that number before ReadAndInvoke reads the
 * arguments.
 */
#include "RemoteCall.h"

#include "UObject/Class.h"
#include "UObject/CoreNet.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Returns the number of functions in the base classes. The numbers of the class's own functions follow theirs. */
	uint32 CountBefore(const UClass* Class)
	{
		uint32 Count = 0;
		for (const UClass* Base = Class->GetSuperClass(); Base; Base = Base->GetSuperClass())
		{
			Count += uint32(Base->NetFields.Num());
		}
		return Count;
	}

	bool FindNumber(const UClass* Class, FName Name, uint32& OutNumber)
	{
		for (const UClass* Owner = Class; Owner; Owner = Owner->GetSuperClass())
		{
			const int32 Index = Owner->NetFields.IndexOfByPredicate([Name](const UField* Field) { return Field->GetFName() == Name; });
			if (Index != INDEX_NONE)
			{
				// If the base classes have 5 functions in total, the second one of this class gets
				// 5 + 1 = 6.
				OutNumber = CountBefore(Owner) + uint32(Index);
				return true;
			}
		}
		return false;
	}

	template<typename FunctionType> void ForEachArgument(const UFunction* Function, FunctionType Visit)
	{
		for (const FField* Field = Function->ChildProperties; Field; Field = Field->Next)
		{
			const FProperty* Property = static_cast<const FProperty*>(Field);
			// A static array is visited element by element, and a return value or skipped
			// parameter not at all.
			for (int32 Index = 0; Index < Property->ArrayDim && !Property->HasAnyPropertyFlags(CPF_ReturnParm | CPF_RepSkip); ++Index)
			{
				Visit(Property, Index);
			}
		}
	}
}

bool NetCalls::Write(FNetBitWriter& Writer, UObject* Target, UFunction* Function, void* Parms)
{
	uint32 Number = 0;
	if (!FindNumber(Target->GetClass(), Function->GetFName(), Number))
	{
		return false;
	}
	Writer.SerializeIntPacked(Number);
	ForEachArgument(Function,
		[&Writer, Parms](const FProperty* Property, int32 Index)
		{
			void* const Value = Property->ContainerPtrToValuePtr<void>(Parms, Index);
			const bool bIsBool = Property->IsA<FBoolProperty>();
			// A bool goes without the leading bit, which would cost as much as the value. Other
			// arguments send a 0 alone if they are empty, and the reader then keeps the initial
			// value.
			if (!bIsBool)
			{
				const bool bIsEmpty = Property->Identical(Value, nullptr);
				Writer.WriteBit(!bIsEmpty);
				if (bIsEmpty)
				{
					return;
				}
			}
			Property->NetSerializeItem(Writer, Writer.PackageMap, Value);
		});
	return !Writer.IsError();
}

UFunction* NetCalls::ReadFunction(FNetBitReader& Reader, UObject* Target)
{
	uint32 Number = 0;
	Reader.SerializeIntPacked(Number);
	if (Reader.IsError())
	{
		return nullptr;
	}
	for (const UClass* Owner = Target->GetClass(); Owner; Owner = Owner->GetSuperClass())
	{
		const uint32 Before = CountBefore(Owner);
		// The first class from the derived end that starts at or below the number must own it: 6
		// with 5 before gives index 1. A number past the last function gives null.
		if (Number >= Before)
		{
			const uint32 Index = Number - Before;
			return Index < uint32(Owner->NetFields.Num()) ? Target->FindFunction(Owner->NetFields[int32(Index)]->GetFName()) : nullptr;
		}
	}
	return nullptr;
}

void NetCalls::ReadAndInvoke(FNetBitReader& Reader, UObject* Target, UFunction* Function, FString& OutRefusal)
{
	void* const Parms = __builtin_alloca_with_align(Function->ParmsSize + 1, 16 * 8);
	Function->InitializeStruct(Parms);
	ForEachArgument(Function,
		[&Reader, Parms](const FProperty* Property, int32 Index)
		{
			// The test for a bool must come first, since ReadBit consumes a bit that Write has not
			// sent for it.
			if (!Reader.IsError() && (Property->IsA<FBoolProperty>() || Reader.ReadBit()))
			{
				Property->NetSerializeItem(Reader, Reader.PackageMap, Property->ContainerPtrToValuePtr<void>(Parms, Index));
			}
		});
	if (!Reader.IsError())
	{
		// Clears a reason left by an earlier call, which would otherwise be reported for this one.
		RPC_ResetLastFailedReason();
		Function->Invoke(Target, Parms);
		if (const TCHAR* Reason = RPC_GetLastFailedReason())
		{
			OutRefusal = Reason;
			RPC_ResetLastFailedReason();
		}
	}
	Function->DestroyStruct(Parms);
}
