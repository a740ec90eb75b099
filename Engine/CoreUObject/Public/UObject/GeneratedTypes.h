#pragma once

#include "CoreTypes.h"

class FObjectInitializer;
class FReferenceCollector;
class FTypeRegistry;
class UField;
class UObject;
struct ICppStructOps;

/**
 * The tables that the header tool writes for every reflected type: constants only, so that they cost no start-up code.
 *
 * Each type has one free function, named after it (Z_AActor, Z_FHitResult, Z_ENetRole), that returns its UClass, UScriptStruct,
 * UEnum or delegate signature and builds it on the first call. Tables name types by these functions; a forward declaration is
 * enough to refer to a type of any module.
 */
namespace ReflectedTypes
{
	using FTypeGetter = UField* (*)();

	struct FMetaData
	{
		const char* Key;
		const char* Value; // UTF-8
	};

	enum class EPropertyKind : uint8
	{
		Int8,
		Int16,
		Int32,
		Int64,
		UInt8,
		UInt16,
		UInt32,
		UInt64,
		Float,
		Double,
		Bool, // a bool of its own byte
		BitBool, // One bit of a bit field, located with SetBit.
		Name,
		String,
		Text,
		Enum, // A scoped enumeration or a TEnumAsByte. Type is the enumeration, Size its width.
		Object, // T* or TObjectPtr<T>. Type is the class.
		Class, // UClass* and TSubclassOf<T>: Type is the base class that a value must have
		WeakObject,
		SoftObject,
		SoftClass,
		Interface, // TScriptInterface<I>: Type is the U class of the interface
		Struct, // Type is the struct.
		Array, // Inner[0] is the element.
		Set, // Inner[0] is the element.
		Map, // Inner[0] the key, Inner[1] the value
		Optional, // Inner[0] is the value.
		Delegate, // Type is the signature
		MulticastDelegate, // Type is the signature
	};

	/** A member of a class or structure, a parameter of a function, or the element of a container. */
	struct FProperty
	{
		const char* Name;
		uint64 Flags; // EPropertyFlags
		uint32 Offset; // in its class, structure or parameter block; 0 for elements
		uint32 Size; // bytes of one element
		uint16 ArrayDim; // 1, or N for a member declared [N]
		EPropertyKind Kind;
		FTypeGetter Type; // Null for kinds that refer to no type.
		const FProperty* Inner; // elements of containers
		void (*SetBit)(void* Container); // bit fields only: sets the member in a zeroed container
		const char* RepNotify; // function to call after a replicated value arrived, or null
		const FMetaData* Meta;
		uint16 NumMeta;
	};

	/** A function, or the signature of a dynamic delegate. Its parameters lie in one block, in order, the return value last. */
	struct FFunction
	{
		const char* Name;
		uint32 Flags; // EFunctionFlags
		uint32 ParmsSize;
		const FProperty* Parms;
		uint16 NumParms;
		uint16 NumMeta;
		const FMetaData* Meta;
		void (*Invoke)(
			UObject* Object, void* Parms); // the native body; for calls over the network and native events the _Implementation; null if there is none
		bool (*Validate)(UObject* Object, void* Parms); // WithValidation only
	};

	struct FInterface
	{
		FTypeGetter Type; // the U class of the interface
		int32 Offset; // The offset of the native interface within the object.
	};

	struct FClass
	{
		const char* Name; // without the prefix letter
		const char* Package; // "/Script/Tessellaris"
		uint32 Size;
		uint32 Alignment;
		uint32 Flags; // EClassFlags
		FTypeGetter Super; // null for UObject only
		FTypeGetter Within; // the class that an outer must have, or null
		const char* ConfigName; // "Game", or null to inherit
		void (*Construct)(const FObjectInitializer& Initializer); // null for interfaces
		void (*AddReferencedObjects)(UObject* Object, FReferenceCollector& Collector); // the class's own static one, or null
		const FInterface* Interfaces;
		const FProperty* Properties;
		const FFunction* Functions;
		const FMetaData* Meta;
		uint16 NumInterfaces, NumProperties, NumFunctions, NumMeta;
	};

	struct FStruct
	{
		const char* Name; // without the prefix letter
		const char* Package;
		uint32 Size;
		uint32 Alignment;
		uint32 Flags; // EStructFlags
		FTypeGetter Super; // or null
		ICppStructOps* (*Ops)(); // constructs, copies, compares and serialises values
		const FProperty* Properties;
		const FMetaData* Meta;
		uint16 NumProperties, NumMeta;
	};

	struct FEnumerator
	{
		const char* Name; // as written: "Value" of a scoped enumeration, "SS_Value" of a plain one
		int64 Value;
		const FMetaData* Meta;
		uint16 NumMeta;
	};

	enum class EEnumForm : uint8
	{
		Regular,
		Namespaced,
		Scoped
	};

	struct FEnum
	{
		const char* Name; // Includes the prefix E.
		const char* CppType; // "ESlot", or "ESlot::Type" for a namespaced one
		const char* Package;
		EEnumForm Form;
		bool IsFlags;
		const FEnumerator* Enumerators;
		const FMetaData* Meta;
		uint16 NumEnumerators, NumMeta;
	};

	/** Builds a type on its first use, and returns it. Called by the Z_ functions only. */
	COREUOBJECT_API UField* Build(const FClass& Class);
	COREUOBJECT_API UField* Build(const FStruct& Struct);
	COREUOBJECT_API UField* Build(const FEnum& Enum);
	COREUOBJECT_API UField* Build(const FFunction& DelegateSignature, const char* Package);

	/**
	 * Registers the types of one generated source file for as long as its library is loaded. Each such file has one static instance. No type is built
	 * before the object system starts or the type is first requested.
	 */
	class COREUOBJECT_API FRegistration
	{
	public:
		FRegistration(const char* Package, const FTypeGetter* Types, int32 NumTypes);
		~FRegistration();
		FRegistration(const FRegistration&) = delete;
		FRegistration& operator=(const FRegistration&) = delete;

	private:
		const char* Package;
		const FTypeGetter* Types;
		int32 NumTypes;
		FRegistration* Next;
		friend class ::FTypeRegistry;
	};
}
