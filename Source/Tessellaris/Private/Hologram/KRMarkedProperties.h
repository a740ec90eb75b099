#pragma once

class AKRHologram;
class FArchive;
class UClass;
class UObject;

/** Serializes the part of a construct message that holds the properties marked CustomSerialization. */
namespace KRMarkedProperties
{
	/** Writes the references to lightweight buildings, and then the values. */
	void Write( FArchive& ar, AKRHologram& hologram );

	/** Reads what Write wrote. At a fault it fails the archive, empties the value that it was reading, and stops. */
	void Read( FArchive& ar, AKRHologram& hologram );

	/** Calls the replication notifies of the marked properties, in the order of the message. */
	void CallNotifies( AKRHologram& hologram );

	/** Writes or reads a reference to a class. Anything but null or a subclass of baseClass fails the archive. */
	void SerializeClass( FArchive& ar, UClass*& value, const UClass* baseClass );
}
