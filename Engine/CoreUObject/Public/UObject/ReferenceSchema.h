#pragma once

#include "Containers/Array.h"
#include "Containers/ScriptArray.h"
#include "Containers/ScriptSet.h"
#include <atomic>

class FProperty;
class FReferenceCollector;
class UObject;
class UStruct;
struct ICppStructOps;

/**
 * Lists where the values of a type hold object references. It is built once for each type from its properties, and then used for every value.
 *
 * The garbage collector walks a million objects with it, so Visit is a template and the most common entry, a raw pointer, comes first in its switch.
 * Entries are in the order of TFieldIterator, on which the order of objects in saved data depends.
 */
class COREUOBJECT_API FReferenceSchema
{
public:
	/** Returns the schema of a type, building it on the first call. Safe on any thread. */
	static const FReferenceSchema& Of(const UStruct* Type);

	bool IsEmpty() const { return Entries.Num() == 0; }

	/**
	 * Passes every reference in the value to the visitor, including null ones. The visitor must have:
	 *   void HandleReference(UObject*& Reference, const FProperty* Property), which may change the reference,
	 *   void HandleKeptReference(UObject* Reference, const FProperty* Property), for keys of maps and elements of sets, and
	 *   FReferenceCollector& GetCollector(), for structs that report their own references.
	 */
	template<class TVisitor> void Visit(void* Value, TVisitor& Visitor) const;

	enum class EKind : uint8
	{
		Object,
		Array,
		Set,
		Map,
		Optional,
		Native
	};

	struct FEntry
	{
		uint32 Offset;
		EKind Kind;
		uint32 Size; // The size of one element; for an optional, the offset of its "is set" byte.
		const FProperty* Property;
		const FReferenceSchema* Elements; // For a container, the schema of its elements or of the keys of a map.
		const FReferenceSchema* Values; // For a map, the schema of its values.
		union
		{
			ICppStructOps* Ops; // For a Native entry, the struct that reports its own references.
			const FScriptSetLayout* SetLayout;
			const FScriptMapLayout* MapLayout;
		};
	};

	void Add(const FEntry& Entry) { Entries.Add(Entry); }

	/** Adds the references of a value of this type that begins at Offset. */
	void AddMembers(const UStruct* Type, int32 Offset);

	/** Returns the empty schema, for types that hold no references. */
	static const FReferenceSchema& Nothing();

	/** Returns the schema of a container's elements: that of their struct, or one built for this property. Null if they hold no references. */
	const FReferenceSchema* OfElement(const FProperty* Element);

	FReferenceSchema() = default;
	~FReferenceSchema();
	FReferenceSchema(const FReferenceSchema&) = delete;
	FReferenceSchema& operator=(const FReferenceSchema&) = delete;

private:
	/** Wraps a visitor so that it cannot change hashed values. */
	template<class TVisitor> struct TKeptVisitor
	{
		TVisitor& Visitor;

		void HandleReference(UObject*& Reference, const FProperty* Property) { Visitor.HandleKeptReference(Reference, Property); }
		void HandleKeptReference(UObject* Reference, const FProperty* Property) { Visitor.HandleKeptReference(Reference, Property); }
		FReferenceCollector& GetCollector() { return Visitor.GetCollector(); }
	};
	template<class TVisitor> static TKeptVisitor<TVisitor> Keep(TVisitor& Visitor) { return { Visitor }; }
	template<class TVisitor> static TKeptVisitor<TVisitor> Keep(TKeptVisitor<TVisitor>& Visitor) { return Visitor; }

	static void ReportNative(ICppStructOps* Ops, void* Value, FReferenceCollector& Collector);
	static const FReferenceSchema* Make(const UStruct* Type);

	TArray<FEntry> Entries;
	TArray<const FReferenceSchema*> Owned; // schemas of elements that are no structures
};

/** The storage for a type's schema; the type of UStruct::ReferenceSchema. */
struct COREUOBJECT_API FReferenceSchemaSlot
{
	mutable std::atomic<const FReferenceSchema*> Schema{ nullptr };

	FReferenceSchemaSlot() = default;
	~FReferenceSchemaSlot() { delete Schema.load(); }
};

template<class TVisitor> void FReferenceSchema::Visit(void* Value, TVisitor& Visitor) const
{
	for (const FEntry& Entry : Entries)
	{
		uint8* const Place = static_cast<uint8*>(Value) + Entry.Offset;
		switch (Entry.Kind)
		{
		case EKind::Object: Visitor.HandleReference(*reinterpret_cast<UObject**>(Place), Entry.Property); break;
		case EKind::Array:
		{
			const FScriptArray& Array = *reinterpret_cast<const FScriptArray*>(Place);
			uint8* Element = static_cast<uint8*>(const_cast<void*>(Array.GetData()));
			for (int32 Index = Array.Num(); Index > 0; --Index, Element += Entry.Size)
			{
				Entry.Elements->Visit(Element, Visitor);
			}
			break;
		}
		case EKind::Set:
		{
			FScriptSet& Set = *reinterpret_cast<FScriptSet*>(Place);
			auto Kept = Keep(Visitor);
			for (int32 Index = 0, Num = Set.GetMaxIndex(); Index < Num; ++Index)
			{
				if (Set.IsValidIndex(Index))
				{
					Entry.Elements->Visit(Set.GetData(Index, *Entry.SetLayout), Kept);
				}
			}
			break;
		}
		case EKind::Map:
		{
			FScriptMap& Map = *reinterpret_cast<FScriptMap*>(Place);
			auto Kept = Keep(Visitor);
			for (int32 Index = 0, Num = Map.GetMaxIndex(); Index < Num; ++Index)
			{
				if (Map.IsValidIndex(Index))
				{
					uint8* const Pair = static_cast<uint8*>(Map.GetData(Index, *Entry.MapLayout));
					Entry.Elements->Visit(Pair, Kept);
					Entry.Values->Visit(Pair + Entry.MapLayout->ValueOffset, Visitor);
				}
			}
			break;
		}
		case EKind::Optional:
			if (Place[Entry.Size])
			{
				Entry.Elements->Visit(Place, Visitor);
			}
			break;
		case EKind::Native: ReportNative(Entry.Ops, Place, Visitor.GetCollector()); break;
		}
	}
}
