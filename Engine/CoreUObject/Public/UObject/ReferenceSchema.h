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
 * Where values of a type refer to objects: made once for each type from its properties, then followed for each value.
 *
 * The collector walks a million objects with it, so Visit is a template and the common entry, a plain pointer, comes first in its
 * switch. The order is that of TFieldIterator, on which the order of objects in saved data rests.
 */
class COREUOBJECT_API FReferenceSchema
{
public:
	/** The schema of a type, made on the first call. Any thread. */
	static const FReferenceSchema& Of(const UStruct* Type);

	bool IsEmpty() const { return Entries.Num() == 0; }

	/**
	 * Shows every reference in the value, null ones too. The visitor has
	 *   void HandleReference(UObject*& Reference, const FProperty* Property), which may change the reference,
	 *   void HandleKeptReference(UObject* Reference, const FProperty* Property), for keys of maps and elements of sets, and
	 *   FReferenceCollector& GetCollector(), for structures that report references of their own.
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
		uint32 Size; // of one element; where the "is set" byte lies of an optional
		const FProperty* Property;
		const FReferenceSchema* Elements; // of containers: where their elements, or the keys of a map, refer to objects
		const FReferenceSchema* Values; // of maps
		union
		{
			ICppStructOps* Ops; // Native: the structure reports by itself
			const FScriptSetLayout* SetLayout;
			const FScriptMapLayout* MapLayout;
		};
	};

	void Add(const FEntry& Entry) { Entries.Add(Entry); }

	/** Adds what a value of this type refers to, which begins at Offset. */
	void AddMembers(const UStruct* Type, int32 Offset);

	/** For types that refer to no object. */
	static const FReferenceSchema& Nothing();

	/** For the elements of a container in this schema: that of their structure, or one made for this property. Null if they refer to no object. */
	const FReferenceSchema* OfElement(const FProperty* Element);

	FReferenceSchema() = default;
	~FReferenceSchema();
	FReferenceSchema(const FReferenceSchema&) = delete;
	FReferenceSchema& operator=(const FReferenceSchema&) = delete;

private:
	/** Hides from the visitor that it could change a hashed value. */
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

/** Where a type keeps its schema: UStruct has a member ReferenceSchema of this kind. */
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
