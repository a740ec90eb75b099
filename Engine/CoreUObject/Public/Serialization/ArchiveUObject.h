#pragma once

#include "Serialization/Archive.h"

/**
 * An archive that can serialize every type of object reference: strong and weak ones through its operator for objects, soft ones as a path. The
 * static functions do the same for archives with another base class.
 */
class COREUOBJECT_API FArchiveUObject : public FArchive
{
public:
	using FArchive::operator<<;
	FArchive& operator<<(FLazyObjectPtr& Value) override { return SerializeLazyObjectPtr(*this, Value); }
	FArchive& operator<<(FObjectPtr& Value) override { return SerializeObjectPtr(*this, Value); }
	FArchive& operator<<(FSoftObjectPtr& Value) override { return SerializeSoftObjectPtr(*this, Value); }
	FArchive& operator<<(FSoftObjectPath& Value) override { return SerializeSoftObjectPath(*this, Value); }
	FArchive& operator<<(FWeakObjectPtr& Value) override { return SerializeWeakObjectPtr(*this, Value); }

	static FArchive& SerializeLazyObjectPtr(FArchive& Ar, FLazyObjectPtr& Value);
	static FArchive& SerializeObjectPtr(FArchive& Ar, FObjectPtr& Value);
	static FArchive& SerializeSoftObjectPtr(FArchive& Ar, FSoftObjectPtr& Value);
	static FArchive& SerializeSoftObjectPath(FArchive& Ar, FSoftObjectPath& Value);
	static FArchive& SerializeWeakObjectPtr(FArchive& Ar, FWeakObjectPtr& Value);
};
