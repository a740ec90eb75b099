/*
 * Builds a schema of the references in a type when it is first asked for, and stores it with the
 * type. Of takes the stored schema without a lock and otherwise calls Make, which builds under one
 * lock shared by all types. Types can contain each other, so nested calls of Make collect their
 * schemas in a list that the outermost call publishes.
 */
#include "UObject/ReferenceSchema.h"

#include "HAL/CriticalSection.h"
#include "Misc/ScopeLock.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Schemas that are being built may refer to each other, so they are published together when all of them are complete. */
	struct FSchemasInMaking
	{
		FCriticalSection Lock;
		int32 Depth = 0;
		TArray<TPair<const UStruct*, FReferenceSchema*>> Schemas;
	};

	FSchemasInMaking& GetInMaking()
	{
		static FSchemasInMaking InMaking;
		return InMaking;
	}
}

const FReferenceSchema& FReferenceSchema::Of(const UStruct* Type)
{
	// Pairs with the release store in Make: a thread that sees the pointer also sees the finished
	// entries.
	const FReferenceSchema* const Known = Type->ReferenceSchema.Schema.load(std::memory_order_acquire);
	return LIKELY(Known != nullptr) ? *Known : *Make(Type);
}

const FReferenceSchema& FReferenceSchema::Nothing()
{
	static const FReferenceSchema Schema;
	return Schema;
}

const FReferenceSchema* FReferenceSchema::Make(const UStruct* Type)
{
	FSchemasInMaking& InMaking = GetInMaking();
	FScopeLock Lock(&InMaking.Lock);
	// Another thread may have published the schema while this one waited for the lock.
	if (const FReferenceSchema* const Known = Type->ReferenceSchema.Schema.load(std::memory_order_relaxed))
	{
		return Known;
	}
	// Reached when a type is met again during its own build. Handing out the unfinished schema
	// ends the recursion.
	for (const TPair<const UStruct*, FReferenceSchema*>& Made : InMaking.Schemas)
	{
		if (Made.Key == Type)
		{
			return Made.Value;
		}
	}

	FReferenceSchema* const Schema = new FReferenceSchema;
	InMaking.Schemas.Emplace(Type, Schema);
	++InMaking.Depth;
	Schema->AddMembers(Type, 0);
	// An inner schema may point to an outer one that still lacks entries, so nothing is published
	// while Depth is above 0.
	if (--InMaking.Depth == 0)
	{
		for (const TPair<const UStruct*, FReferenceSchema*>& Made : InMaking.Schemas)
		{
			Made.Key->ReferenceSchema.Schema.store(Made.Value, std::memory_order_release);
		}
		InMaking.Schemas.Empty();
	}
	return Schema;
}

void FReferenceSchema::AddMembers(const UStruct* Type, int32 Offset)
{
	for (const FProperty* Property = Type->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			// Each element of a static array gets its own entries: offset 16, size 8 and dimension
			// 3 give 16, 24 and 32.
			Property->AppendReferences(*this, Offset + Property->GetOffset_ForInternal() + Index * Property->ElementSize);
		}
	}
	if (const UScriptStruct* const Struct = Cast<UScriptStruct>(Type))
	{
		ICppStructOps* const Ops = Struct->GetCppStructOps();
		if (Ops && Ops->HasAddStructReferencedObjects())
		{
			FEntry Entry{ .Offset = uint32(Offset), .Kind = EKind::Native };
			Entry.Ops = Ops;
			Add(Entry);
		}
	}
}

// The schema of a structure is shared and comes from Make, even if it is empty. For other elements
// a new one is made, which this schema owns and deletes, or null is returned if they hold no
// references.
const FReferenceSchema* FReferenceSchema::OfElement(const FProperty* Element)
{
	if (const FStructProperty* const Struct = CastField<FStructProperty>(Element))
	{
		return Make(Struct->Struct);
	}
	FReferenceSchema* const Schema = new FReferenceSchema;
	Element->AppendReferences(*Schema, 0);
	if (Schema->IsEmpty())
	{
		delete Schema;
		return nullptr;
	}
	Owned.Add(Schema);
	return Schema;
}

FReferenceSchema::~FReferenceSchema()
{
	for (const FReferenceSchema* Schema : Owned)
	{
		delete Schema;
	}
}

void FReferenceSchema::ReportNative(ICppStructOps* Ops, void* Value, FReferenceCollector& Collector) { Ops->AddStructReferencedObjects(Value, Collector); }
